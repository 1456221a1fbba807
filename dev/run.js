import { spawn } from 'node:child_process';

/**
 * Runs one of the installed tools and keeps what it says.
 * @param {string} script the tool's script, or its program when it is no script
 * @param {string[]} words
 * @returns {Promise<{ passed: boolean, text: string }>}
 */
export function runTool(script, ...words) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [`node_modules/${script}`, ...words]);
    let text = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', (part) => {
        text += part;
      });
    }
    child.on('close', (code) => resolve({ passed: code === 0, text: text.trim() }));
  });
}

export const build = () => runTool('electron-vite/bin/electron-vite.js', 'build');
