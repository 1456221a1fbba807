/** What is done to a picture. */
export const pictureGlyphs = {
  image:
    '<rect x="3.5" y="4.5" width="17" height="15" rx="2.5"/><circle cx="8.5" cy="9.25" r="1.5"/><path d="M4.25 17.75l4.5-4 3 2.5 4-4.25 4.75 4.5"/>',
  inpaint:
    '<rect x="3.5" y="3.5" width="17" height="17" rx="2" stroke-dasharray="2.4 3" stroke-dashoffset="3.24"/><path d="M8 16L9.05 12.65L12.85 8.85A1.63 1.63 0 0 1 15.15 11.15L11.35 14.95z"/>',
  mark: '<path d="M4.25 18c2.5-7.75 6.25-13 9.25-13 3.75 0 1 6.75-1.5 10.25-1.6 2.3.5 4.25 2.75 2.25s3-3.25 5-3"/><circle cx="4.25" cy="18" r="1" fill="currentColor" stroke="none"/>',
  continueMark: '<path d="M10 14L11.3 9.9L17.2 4A1.98 1.98 0 0 1 20 6.8L14.1 12.7zM6 15.25v5.5M3.25 18h5.5"/>',
  reverse:
    '<path d="M9.5 20h-3A2.5 2.5 0 0 1 4 17.5v-11A2.5 2.5 0 0 1 6.5 4h11A2.5 2.5 0 0 1 20 6.5v3M8 8.5h8M8 12.5h2.5M18 18l2.75 2.75"/><circle cx="15.5" cy="15.5" r="3.5"/>',
  removebg:
    '<path d="M6.5 4H12v8H4V6.5A2.5 2.5 0 0 1 6.5 4zM12 12h8v5.5a2.5 2.5 0 0 1-2.5 2.5H12z" fill="currentColor" stroke="none" opacity=".12"/><rect x="4" y="4" width="16" height="16" rx="2.5"/><path d="M14.25 4l-4.5 5.5 4.5 5-4.5 5.5"/>',
  upscale: '<rect x="4" y="4" width="16" height="16" rx="2.5"/><path d="M8.25 15.75l7.5-7.5M10.5 8.25h5.25v5.25"/>',
  panorama:
    '<circle cx="12" cy="12" r="8.75"/><ellipse cx="12" cy="12" rx="3.75" ry="8.75"/><path d="M4.4 7.75c4.5 1.75 10.7 1.75 15.2 0M4.4 16.25c4.5-1.75 10.7-1.75 15.2 0"/>',
  compare:
    '<rect x="3" y="5.5" width="18" height="13" rx="2.5"/><path d="M12 2.75v18.5M8.5 9.5 6 12l2.5 2.5M15.5 9.5 18 12l-2.5 2.5"/>',
  flipH: '<path d="M12 3.5v17M3.75 6.5v11L9 12zM20.25 6.5v11L15 12z"/>',
  flipV: '<path d="M3.5 12h17M6.5 3.75h11L12 9zM6.5 20.25h11L12 15z"/>',
  rotateLeft:
    '<rect x="3.5" y="11" width="12" height="9.5" rx="2.25"/><path d="M20 14v-1a6.5 6.5 0 0 0-6.5-6.5H10M12.75 3.75 10 6.5l2.75 2.75"/>',
  rotateRight:
    '<rect x="8.5" y="11" width="12" height="9.5" rx="2.25"/><path d="M4 14v-1a6.5 6.5 0 0 1 6.5-6.5H14M11.25 3.75 14 6.5l-2.75 2.75"/>',
  transform:
    '<path d="M8 3.5v17M16 3.5v17M3.5 8h17M3.5 16h17"/><g fill="currentColor" stroke="none"><circle cx="8" cy="8" r="1.9"/><circle cx="16" cy="16" r="1.9"/></g>',
  favorite: '<path d="M8.5 4h7A2.5 2.5 0 0 1 18 6.5V20l-6-4.25L6 20V6.5A2.5 2.5 0 0 1 8.5 4z"/>',
  folder:
    '<path d="M3.5 17V7A2.5 2.5 0 0 1 6 4.5h3.25L11.5 7.25H18A2.5 2.5 0 0 1 20.5 9.75V17A2.5 2.5 0 0 1 18 19.5H6A2.5 2.5 0 0 1 3.5 17zM8 13.5h8"/>',
} as const;
