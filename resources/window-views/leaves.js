/**
 * Paints small flat things into a picture that knows how far away each of its points is. `project` answers where a place in
 * the world is seen: [x, y, distance], or null behind the eye.
 */
export function canvasOf(width, height, project) {
  const depth = new Float32Array(width * height).fill(Number.POSITIVE_INFINITY);

  /** Calls `paint` with each point that a leaf covers, from its middle along its length and its width. */
  function put({ at, long, wide }, paint) {
    const middle = project(at);
    const tip = project(at.map((value, axis) => value + long[axis]));
    const side = project(at.map((value, axis) => value + wide[axis]));
    if (!middle || !tip || !side) return;
    const [mx, my, far] = middle;
    const [ax, ay, bx, by] = [tip[0] - mx, tip[1] - my, side[0] - mx, side[1] - my];
    const turn = ax * by - ay * bx;
    if (Math.abs(turn) < 0.02) return;
    const [reachX, reachY] = [Math.abs(ax) + Math.abs(bx), Math.abs(ay) + Math.abs(by)];
    for (let y = Math.max(0, Math.ceil(my - reachY)); y <= Math.min(height - 1, my + reachY); y += 1) {
      for (let x = Math.max(0, Math.ceil(mx - reachX)); x <= Math.min(width - 1, mx + reachX); x += 1) {
        const [dx, dy] = [x - mx, y - my];
        const along = (dx * by - dy * bx) / turn;
        const across = (dy * ax - dx * ay) / turn;
        const place = y * width + x;
        // Pointed at both ends.
        if (Math.abs(across) > 1 - along * along || far > depth[place]) continue;
        depth[place] = far;
        paint?.(place, along, across);
      }
    }
  }

  return { width, height, depth, put, project };
}
