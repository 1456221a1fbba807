import { clonePlain } from '../../../contract/plain';
import { captureSelectionTemplate, forOtherProjects, type WorkflowTemplate } from '../../editing/copies/templates';
import { selection } from '../../stage/selection';
import { isGroupNode } from './group-node';

/** What the user wants to keep as a workflow: the members of the one merged card that is selected, or else the selection. */
export function captureWorkflowTemplate(): WorkflowTemplate | null {
  const [only, ...others] = selection();
  const merged = others.length === 0 && isGroupNode(only) ? only.vdCollapsedTemplate : null;
  return merged?.nodes.length ? forOtherProjects(clonePlain(merged)) : captureSelectionTemplate();
}
