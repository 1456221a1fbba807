/** Some buttons stand where nothing styles a glyph; theirs carry the pen with them. */
const withPen = (path: string) =>
  `<path d="${path}" fill="none" stroke="currentColor" stroke-width="1.65" stroke-linecap="round" stroke-linejoin="round"/>`;

/** Plain signs: adding, closing, order, notice. */
export const signGlyphs = {
  check: '<path d="M5 12.75 9.75 17.5 19 7"/>',
  add: '<path d="M12 5v14M5 12h14"/>',
  plus: withPen('M12 5v14M5 12h14'),
  close: withPen('M6.5 6.5l11 11M17.5 6.5l-11 11'),
  chevronDown: withPen('M6 9.25l6 6 6-6'),
  chevronLeft: withPen('M14.75 6l-6 6 6 6'),
  chevronRight: withPen('M9.25 6l6 6-6 6'),
  grid: withPen(
    'M6.5 4h11A2.5 2.5 0 0 1 20 6.5v11a2.5 2.5 0 0 1-2.5 2.5h-11A2.5 2.5 0 0 1 4 17.5v-11A2.5 2.5 0 0 1 6.5 4zM12 4v16M4 12h16',
  ),

  up: '<path d="M12 20V4.5M5.75 10.75 12 4.5l6.25 6.25"/>',
  down: '<path d="M12 4v15.5M5.75 13.25 12 19.5l6.25-6.25"/>',
  top: '<path d="M5 4h14M12 20.5V8.5M6.5 14 12 8.5l5.5 5.5"/>',
  swap: '<path d="M4 8h15.5M15.5 4l4 4-4 4M20 16H4.5M8.5 12l-4 4 4 4"/>',

  more: '<g fill="currentColor" stroke="none"><circle cx="5.5" cy="12" r="1.2"/><circle cx="12" cy="12" r="1.2"/><circle cx="18.5" cy="12" r="1.2"/></g>',
  target: '<circle cx="12" cy="12" r="8.75"/><circle cx="12" cy="12" r="4"/>',
  info: '<circle cx="12" cy="12" r="8.75"/><path d="M12 11.25v5M12 7.75v.25"/>',
  star: '<path d="M11.36 4.29A.7 .7 0 0 1 12.64 4.29L14.54 8.7A.7 .7 0 0 0 15.12 9.12L19.89 9.56A.7 .7 0 0 1 20.29 10.78L16.69 13.95A.7 .7 0 0 0 16.47 14.63L17.52 19.3A.7 .7 0 0 1 16.48 20.06L12.36 17.61A.7 .7 0 0 0 11.64 17.61L7.52 20.06A.7 .7 0 0 1 6.48 19.3L7.53 14.63A.7 .7 0 0 0 7.31 13.95L3.71 10.78A.7 .7 0 0 1 4.11 9.56L8.88 9.12A.7 .7 0 0 0 9.46 8.7z"/>',
  sun: '<circle cx="12" cy="12" r="4"/><path d="M12 3v1.5M12 19.5V21M3 12h1.5M19.5 12H21M5.64 5.64 6.7 6.7M17.3 17.3l1.06 1.06M5.64 18.36 6.7 17.3M17.3 6.7l1.06-1.06"/>',
  moon: '<path d="M20.2 14.2A8.5 8.5 0 1 1 9.8 3.8 7.6 7.6 0 0 0 20.2 14.2z"/>',
} as const;
