export { closeProjectTab } from './closing';
export { newProjectForm } from './new-project-form';
export { activateProjectTab, openProject } from './open-project';
export { createProject, openProjectFiles } from './project-actions';
export { openRenameProject } from './renaming';
export { registerQuoteWriter } from './welcome/daily-quote';
export { hasGuide, openGuideProject, registerGuideBuilder } from './welcome/guide';
export { openWelcome } from './welcome/welcome';
