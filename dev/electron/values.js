/**
 * Makes the functions that write a value down for the other process and read it there. What arrives is what
 * Electron's structured clone would bring, and what that refuses is refused. The page runs this from its source
 * text, so the function uses nothing from outside itself.
 */
export function valueCarrier() {
  const BINARY = /** @type {const} */ ({
    ArrayBuffer,
    Uint8Array,
    Uint8ClampedArray,
    Int8Array,
    Uint16Array,
    Int16Array,
    Uint32Array,
    Int32Array,
    Float32Array,
    Float64Array,
  });

  /** @param {unknown} value @returns {string} */
  function pack(value) {
    return survivesJSON(value) ? JSON.stringify(value) : `*${JSON.stringify(mark(value))}`;
  }

  /** @param {string} text @returns {unknown} */
  function unpack(text) {
    return text.startsWith('*') ? unmark(JSON.parse(text.slice(1))) : JSON.parse(text);
  }

  // Nearly everything is plain, and the whole canvas comes this way: this road has to be short.
  /** @param {unknown} value @returns {boolean} */
  function survivesJSON(value) {
    if (typeof value === 'string' || typeof value === 'boolean' || value === null) return true;
    if (typeof value === 'number') return Number.isFinite(value);
    if (Array.isArray(value)) return value.every(survivesJSON);
    if (typeof value !== 'object' || Object.getPrototypeOf(value) !== Object.prototype) return false;
    for (const key in value) if (!survivesJSON(/** @type {Record<string, unknown>} */ (value)[key])) return false;
    return true;
  }

  /** @param {unknown} value @returns {unknown} */
  function mark(value) {
    if (value === undefined) return { $: 'undefined' };
    if (typeof value === 'number' && !Number.isFinite(value)) return { $: 'number', is: String(value) };
    if (typeof value === 'bigint') return { $: 'bigint', is: String(value) };
    if (typeof value === 'function' || typeof value === 'symbol') throw new Error('An object could not be cloned.');
    if (typeof value !== 'object' || value === null) return value;
    if (Array.isArray(value)) return value.map(mark);
    if (value instanceof Date) return { $: 'date', is: value.getTime() };
    if (value instanceof Map) return { $: 'map', is: Array.from(value, mark) };
    if (value instanceof Set) return { $: 'set', is: Array.from(value, mark) };
    if (value instanceof Error) return { $: 'error', is: [value.name, value.message, value.stack] };
    const buffer = value instanceof ArrayBuffer ? value : ArrayBuffer.isView(value) ? value.buffer : null;
    if (buffer) {
      const bytes = ArrayBuffer.isView(value)
        ? new Uint8Array(buffer, value.byteOffset, value.byteLength)
        : new Uint8Array(buffer);
      const type = Object.keys(BINARY).find((name) => Object.prototype.toString.call(value) === `[object ${name}]`);
      if (type) return { $: 'binary', type, is: toBase64(bytes) };
    }
    if (Object.prototype.toString.call(value) !== '[object Object]') throw new Error('An object could not be cloned.');
    return { $: 'object', is: Object.entries(value).map(([key, part]) => [key, mark(part)]) };
  }

  /** @param {any} marked @returns {unknown} */
  function unmark(marked) {
    if (Array.isArray(marked)) return marked.map(unmark);
    if (typeof marked !== 'object' || marked === null) return marked;
    const { $: kind, is } = marked;
    if (kind === 'number') return Number(is);
    if (kind === 'bigint') return BigInt(is);
    if (kind === 'date') return new Date(is);
    if (kind === 'map') return new Map(is.map(unmark));
    if (kind === 'set') return new Set(is.map(unmark));
    if (kind === 'object') return Object.fromEntries(is.map((/** @type {any} */ [key, part]) => [key, unmark(part)]));
    if (kind === 'error') return Object.assign(new Error(is[1]), { name: is[0], stack: is[2] });
    if (kind === 'binary') {
      const { buffer } = Uint8Array.from(atob(is), (letter) => letter.charCodeAt(0));
      const Type = BINARY[/** @type {keyof typeof BINARY} */ (marked.type)];
      return Type === ArrayBuffer ? buffer : new Type(/** @type {any} */ (buffer));
    }
    return undefined;
  }

  /** @param {Uint8Array} bytes */
  function toBase64(bytes) {
    let letters = '';
    for (let i = 0; i < bytes.length; i += 0x8000) {
      letters += String.fromCharCode(...bytes.subarray(i, i + 0x8000));
    }
    return btoa(letters);
  }

  return { pack, unpack };
}
