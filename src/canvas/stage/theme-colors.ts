/** The current value of a theme token such as `--panel`. */
export function cssVar(name: string, fallback = ''): string {
  return getComputedStyle(document.documentElement).getPropertyValue(name).trim() || fallback;
}

/** The colour at an opacity of its own, for translucent fills; a light grey for what is no colour. */
export function colorWithAlpha(color: string, alpha: number): string {
  const [red, green, blue] = channels(color) ?? [236, 233, 228];
  return `rgba(${red}, ${green}, ${blue}, ${alpha})`;
}

function channels(color: string): number[] | null {
  const hex = /^#([0-9a-f]{3,8})$/i.exec(color.trim())?.[1];
  if (hex && hex.length <= 4) return [...hex.slice(0, 3)].map((digit) => Number.parseInt(digit + digit, 16));
  if (hex && hex.length !== 5 && hex.length !== 7) {
    return [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  }
  const numbers = /^rgba?\(([^)]+)\)$/i
    .exec(color.trim())?.[1]
    ?.split(/[\s,/]+/)
    .slice(0, 3)
    .map(Number);
  return numbers?.length === 3 && numbers.every(Number.isFinite) ? numbers : null;
}
