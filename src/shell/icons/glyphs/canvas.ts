/** Arranging nodes and finding one's way on the canvas. */
export const canvasGlyphs = {
  arrange:
    '<rect x="3.5" y="4" width="6.5" height="5" rx="1.25"/><rect x="14" y="4" width="6.5" height="5" rx="1.25"/><rect x="8.75" y="15" width="6.5" height="5" rx="1.25"/><path d="M6.75 9v1.5A1.5 1.5 0 0 0 8.25 12h7.5a1.5 1.5 0 0 0 1.5-1.5V9M12 12v3"/>',
  fit: '<path d="M4 8.5v-2A2.5 2.5 0 0 1 6.5 4h2M15.5 4h2A2.5 2.5 0 0 1 20 6.5v2M20 15.5v2a2.5 2.5 0 0 1-2.5 2.5h-2M8.5 20h-2A2.5 2.5 0 0 1 4 17.5v-2"/>',
  layers: '<path d="M12 3.5l8.5 4.75L12 13 3.5 8.25zM3.5 12.25 12 17l8.5-4.75M3.5 16.25 12 21l8.5-4.75"/>',
  workflow:
    '<rect x="3.5" y="3.5" width="6.5" height="6.5" rx="1.5"/><rect x="14" y="14" width="6.5" height="6.5" rx="1.5"/><path d="M10 6.75h4.75a2.5 2.5 0 0 1 2.5 2.5V14"/>',
  link: '<g transform="rotate(-45 12 12)"><path d="M10.25 8H7a4 4 0 0 0 0 8h3.25M13.75 8H17a4 4 0 0 1 0 8h-3.25M8.5 12h7"/></g>',
  linkOff:
    '<g transform="rotate(-45 12 12)"><path d="M9 8H7a4 4 0 0 0 0 8h2M15 8h2a4 4 0 0 1 0 8h-2"/></g><path d="M5 5l14 14"/>',
  note: '<path d="M13.5 3h-6A2.5 2.5 0 0 0 5 5.5v13A2.5 2.5 0 0 0 7.5 21h9a2.5 2.5 0 0 0 2.5-2.5v-10zM13.5 3v4A1.5 1.5 0 0 0 15 8.5h4M9 12.75h6M9 16.75h4"/>',
  chat: '<path d="M6.5 4.5h11A2.5 2.5 0 0 1 20 7v7.5a2.5 2.5 0 0 1-2.5 2.5H12l-4.5 3.75V17h-1A2.5 2.5 0 0 1 4 14.5V7a2.5 2.5 0 0 1 2.5-2.5z"/><g fill="currentColor" stroke="none"><circle cx="8.5" cy="10.75" r=".8"/><circle cx="12" cy="10.75" r=".8"/><circle cx="15.5" cy="10.75" r=".8"/></g>',
} as const;
