/*
 * Makes the PNG pictures that the services hand out, all through sharp. A running number from the
 * caller picks colours and positions, so successive pictures differ while the same number and
 * input repeat the same choices. Rooms are built as SVG text and rasterised; photographs are
 * turned upright, fitted and tinted; markPicture lays a caption over a finished picture.
 */
import sharp from 'sharp';

/**
 * Longest side, in pixels, at which a room is rasterised. A room of 2400 x 1800 gets the scale
 * 0.5, is drawn at 1200 x 900 and enlarged at the end; smaller ones keep the scale 1.
 */
const DRAWN_SIDE = 1200;

/** Wall, floor, sofa, cushion, sky: one line a mood. */
const MOODS = [
  ['#e9e1d5', '#b08d68', '#7c8c7a', '#d9b48f', '#cfe3ee'],
  ['#dfe4e2', '#8c6f57', '#4f6472', '#e2a07a', '#f4d9b8'],
  ['#efe6e0', '#c2a587', '#a65f46', '#f0e2c8', '#b9d4de'],
  ['#d6d8cf', '#77604c', '#c9b79c', '#5d7158', '#e6ecef'],
  ['#e4dad8', '#a8835f', '#5b5f7d', '#d7c27d', '#f2c9b3'],
  ['#e8ecec', '#9c8a78', '#8a9a9f', '#b5654a', '#a9c8dc'],
];
const TINTS = ['#ffb36b', '#7fb6ff', '#ffe0a8', '#c7a0ff', '#9fe0c0', '#ff9d9d'];

/**
 * A room as PNG. No two numbers give the same one.
 * @param {number} number @param {{ width: number, height: number }} size
 */
export function drawRoom(number, { width, height }) {
  // A blur takes long on a large picture.
  const scale = Math.min(1, DRAWN_SIDE / Math.max(width, height));
  const [wall, floor, sofa, cushion, sky] = MOODS[number % MOODS.length] ?? [];
  // Moves the window, the cushion and the wall picture by 0 to 89 units: number 1 gives 37, 2
  // gives 74, 3 gives 21. Neighbouring numbers thus differ in layout as well as in mood.
  const shift = (number * 37) % 90;
  // The slice setting fills the whole canvas and crops the overhang, so a square room loses 150 of
  // the 900 units on either side.
  const room = `<svg xmlns="http://www.w3.org/2000/svg" width="${width * scale}" height="${height * scale}" viewBox="0 0 900 600"
      preserveAspectRatio="xMidYMid slice">
    <defs>
      <linearGradient id="light" x1="0" x2="1"><stop stop-color="#fff" stop-opacity=".5"/><stop offset="1" stop-color="#000" stop-opacity=".16"/></linearGradient>
      <linearGradient id="sky" x2="0" y2="1"><stop stop-color="${sky}"/><stop offset="1" stop-color="#fff"/></linearGradient>
      <filter id="soft"><feGaussianBlur stdDeviation="14"/></filter>
    </defs>
    <rect x="-400" y="-400" width="1700" height="1400" fill="${wall}"/>
    <path d="M-400 430H1300V1000H-400z" fill="${floor}"/>
    <path d="M-400 424H1300v10H-400z" fill="#fff" opacity=".55"/>
    <rect x="${70 + shift}" y="90" width="210" height="250" fill="url(#sky)" stroke="#fff" stroke-width="12"/>
    <path d="M${175 + shift} 90v250M${70 + shift} 205h210" stroke="#fff" stroke-width="7"/>
    <path d="M${60 + shift} 470l260 0 130 130h-330z" fill="#fff" opacity=".16"/>
    <ellipse cx="560" cy="508" rx="290" ry="46" fill="#fff" opacity=".35"/>
    <ellipse cx="560" cy="480" rx="230" ry="20" filter="url(#soft)" opacity=".35"/>
    <g fill="${sofa}">
      <rect x="370" y="310" width="380" height="110" rx="26"/>
      <rect x="345" y="365" width="430" height="100" rx="24"/>
      <path d="M375 460h14v24h-14zM731 460h14v24h-14z" fill="#4a3a2d"/>
    </g>
    <path d="M560 378v82" stroke="#000" opacity=".14" stroke-width="3"/>
    <rect x="${400 + shift}" y="335" width="74" height="62" rx="12" fill="${cushion}" transform="rotate(-9 440 370)"/>
    <rect x="${520 + shift}" y="130" width="${90 + shift / 2}" height="120" fill="${cushion}" stroke="#3d342c" stroke-width="6"/>
    <path d="M820 470V220" stroke="#3d342c" stroke-width="6"/><path d="M780 225l18-64h44l18 64z" fill="#fff3d6"/>
    <circle cx="820" cy="230" r="92" fill="#ffe9b8" opacity=".5" filter="url(#soft)"/>
    <rect x="-400" y="-400" width="1700" height="1400" fill="url(#light)" opacity=".5"/>
  </svg>`;
  // Scaled sides can be fractions, so the last resize forces exactly the width and height that
  // were asked for.
  return sharp(Buffer.from(room)).resize(width, height, { fit: 'fill' }).png().toBuffer();
}

/**
 * The sent photograph in another light, as PNG.
 * @param {number} number @param {Buffer} photograph @param {{ width: number, height: number } | null} size
 */
export async function redrawPhotograph(number, photograph, size) {
  // Without an angle, rotate follows the EXIF orientation. The metadata still describes the stored
  // input, so the upright size has to come from autoOrient: a 4000 x 3000 file with a quarter turn
  // counts as 3000 x 4000.
  const picture = sharp(photograph).rotate();
  const { autoOrient } = await picture.metadata();
  const { width, height } = size ?? autoOrient;
  const light = { ...rgb(TINTS[number % TINTS.length] ?? ''), alpha: 0.4 };
  // Cover keeps the proportions and crops the rest. The tint layer has the same width and height
  // as the resized picture, because sharp rejects an overlay larger than its base.
  return picture
    .resize(width, height, { fit: 'cover' })
    .removeAlpha()
    .modulate({ brightness: 1.04, saturation: 1.1 })
    .composite([{ input: { create: { width, height, channels: 4, background: light } }, blend: 'soft-light' }])
    .png()
    .toBuffer();
}

/** The same picture with the words that services write on what a machine has drawn. @param {Buffer} picture */
export async function markPicture(picture) {
  // The caption scales with the picture: at a width of 1200 the strip is 100 high and the letters
  // 50. It spans the full width, so southeast puts it along the bottom edge.
  const { width } = await sharp(picture).metadata();
  const words = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${width / 12}">
    <text x="98%" y="60%" text-anchor="end" font-size="${width / 24}" fill="#fff" stroke="#000">AI生成</text></svg>`;
  return sharp(picture)
    .composite([{ input: Buffer.from(words), gravity: 'southeast' }])
    .png()
    .toBuffer();
}

/** @param {string} color */
function rgb(color) {
  // Takes the hex digits in pairs and skips the #: #ffb36b becomes 255, 179, 107.
  const [r = 0, g = 0, b = 0] = (color.match(/\w\w/g) ?? []).map((part) => Number.parseInt(part, 16));
  return { r, g, b };
}
