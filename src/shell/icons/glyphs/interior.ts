/** The user's own subjects: rooms, materials, furnishing, light, and making proposals of them. */
export const interiorGlyphs = {
  generate:
    '<path d="M13.37 4.07A.4 .4 0 0 0 12.66 3.78L5.44 12.61A.7 .7 0 0 0 5.98 13.75L11.25 13.75L10.63 19.93A.4 .4 0 0 0 11.34 20.22L18.56 11.39A.7 .7 0 0 0 18.02 10.25L12.75 10.25z"/>',
  layout: '<rect x="4" y="4" width="16" height="16" rx="2.5"/><path d="M9.5 4v16M9.5 11H20"/>',
  material:
    '<rect x="4" y="4" width="6.5" height="16" rx="1.75"/><rect x="14" y="4" width="6" height="6.25" rx="1.75"/><rect x="14" y="13.75" width="6" height="6.25" rx="1.75"/>',
  recognise:
    '<path d="M12 3.5l1.85 5.2a2.4 2.4 0 0 0 1.45 1.45L20.5 12l-5.2 1.85a2.4 2.4 0 0 0-1.45 1.45L12 20.5l-1.85-5.2a2.4 2.4 0 0 0-1.45-1.45L3.5 12l5.2-1.85a2.4 2.4 0 0 0 1.45-1.45z"/>',
  tone: '<circle cx="12" cy="12" r="8.5"/><path d="M12 3.5v17M12 8.25h7.5M12 12h8.25M12 15.75h7.5"/>',
  soft: '<path d="M6 10.75V8a2.5 2.5 0 0 1 2.5-2.5h7A2.5 2.5 0 0 1 18 8v2.75M6.5 14.25V12.5a2 2 0 0 0-4 0v3.75a1.5 1.5 0 0 0 1.5 1.5h16a1.5 1.5 0 0 0 1.5-1.5V12.5a2 2 0 0 0-4 0v1.75zM5.5 17.75v2M18.5 17.75v2"/>',
  light:
    '<circle cx="12" cy="12" r="2.75"/><path d="M12 2.5v3.75M12 17.75v3.75M2.5 12h3.75M17.75 12h3.75M5.28 5.28l2.65 2.65M16.07 16.07l2.65 2.65M5.28 18.72l2.65-2.65M16.07 7.93l2.65-2.65"/>',
} as const;
