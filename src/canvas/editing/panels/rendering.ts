import { html, nothing, render } from 'lit-html';
import { icon } from '../../../shell/icons';
import { nodeKind } from '../../stage/node-kinds';
import { nodeGlowStyle } from '../selection/card-on-stage';
import type { OpenPanel } from './open-panels';

/** Shows what the node is now. One panel that fails keeps no other from being drawn. */
export function renderPanel(panel: OpenPanel): void {
  try {
    draw(panel);
  } catch (failure) {
    console.error(`[panels] the panel of ${panel.node.vdId} cannot be drawn`, failure);
  }
}

/** The element stays: fields keep their focus, lists stay scrolled. */
function draw(open: OpenPanel): void {
  const { node, element, ports } = open;
  const panel = nodeKind(node.vdType)?.panel;
  if (!panel) return;
  const { title, detail, icon: glyph, actions, body, foot, status, hint } = panel.render(node);
  dress(open, panel.class(node));
  element.ariaLabel = title;
  render(
    html`
      <header class="ni-head">
        ${glyph ? html`<span class="ni-icon">${icon(glyph, 14)}</span>` : nothing}
        <b>${title}</b>
        <span class="ni-detail">${detail}</span>
        ${actions}
      </header>
      <div class="ni-body"><div class="ni-rows">${body}</div></div>
      <footer class="node-footer">
        ${foot}
        <div class="node-status-row">
          <span class="ni-status" data-status role="status" title=${status ?? nothing}>${status}</span>
          ${hint ? html`<small>${hint}</small>` : nothing}
        </div>
      </footer>
    `,
    element,
    // These stand in it from the beginning.
    { renderBefore: ports[0] ?? null },
  );
}

/** The size and the class of the node's kind, and the colour in which it glows; others put marks of their own on the panel. */
function dress(panel: OpenPanel, name: string): void {
  const { node, element } = panel;
  Object.assign(element.style, { width: `${node.width()}px`, height: `${node.height()}px` });
  if (panel.class === name) return;
  if (panel.class) element.classList.remove(panel.class);
  element.classList.add(name);
  panel.class = name;
  const { color, opacity } = nodeGlowStyle(node);
  element.style.setProperty('--glow', color);
  element.style.setProperty('--glow-opacity', `${100 * opacity}%`);
}
