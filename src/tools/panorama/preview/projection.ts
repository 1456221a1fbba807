import Konva from 'konva';
import {
  displayCopy,
  type MediaTransform,
  type Picture,
  pictureSize,
  type Size,
} from '../../../canvas/stage/media/pictures';
import { laidDown } from '../../../canvas/stage/textures/laid-down';
import { failureText } from '../../../contract/plain';
import type { Look } from './look';

/** Draws what is seen of panoramas. All share one, with the memory of one graphics context. */
interface PanoramaRenderer {
  canvas: HTMLCanvasElement;
  gl: WebGL2RenderingContext;
  uniforms: Record<'shape' | 'turn' | 'onto', WebGLUniformLocation | null>;
  /** What lies in its memory now. */
  source?: Picture;
}

const CORNERS = `#version 300 es
in vec2 corner;
out vec2 place;
void main() {
  place = corner;
  gl_Position = vec4(corner, 0.0, 1.0);
}`;

/** A ray through each pixel, tilted and turned, leads to a spot of the panorama. */
const RAYS = `#version 300 es
precision highp float;
in vec2 place;
out vec4 colour;
uniform sampler2D panorama;
uniform vec2 shape;
uniform vec2 turn;
uniform mat3 onto;
const float PI = 3.14159265358979;
void main() {
  vec3 ray = normalize(vec3(place * shape, -1.0));
  float up = cos(turn.y) * ray.y - sin(turn.y) * ray.z;
  float ahead = sin(turn.y) * ray.y + cos(turn.y) * ray.z;
  float right = cos(turn.x) * ray.x + sin(turn.x) * ahead;
  ahead = cos(turn.x) * ahead - sin(turn.x) * ray.x;
  float texel = 0.5 / float(textureSize(panorama, 0).y);
  float v = clamp(0.5 - asin(clamp(up, -1.0, 1.0)) / PI, texel, 1.0 - texel);
  vec3 spot = onto * vec3(atan(right, -ahead) / (2.0 * PI) + 0.5, v, 1.0);
  colour = vec4(texture(panorama, spot.xy).rgb, 1.0);
}`;

let renderer: PanoramaRenderer | null = null;

/**
 * What is seen of a panorama, in this size. The answer is drawn anew by the next call. Null where there is no graphics
 * context: that is tried again by the next call, too.
 */
export function projected(
  panorama: Picture,
  turned: MediaTransform,
  look: Look,
  { width, height }: Size,
): HTMLCanvasElement | null {
  // One that is lost draws nothing, and is found out only by being asked.
  for (let attempt = 0; attempt < 2; attempt++) {
    renderer ??= getInlinePanoramaRenderer();
    if (!renderer) return null;
    const { canvas, gl, uniforms } = renderer;
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    gl.viewport(0, 0, width, height);
    if (renderer.source !== panorama) upload(renderer, panorama);
    const far = Math.tan(look.fov / 2);
    gl.uniform2f(uniforms.shape, (far * width) / height, far);
    gl.uniform2f(uniforms.turn, look.yaw, look.pitch);
    gl.uniformMatrix3fv(uniforms.onto, false, ontoStored(panorama, turned));
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
    if (!gl.isContextLost()) return canvas;
    renderer = null;
  }
  return null;
}

/** Nobody looks at a panorama any more that is shown nowhere else: the memory that it takes is free again. */
export function letGoOfPanorama(panorama: Picture): void {
  if (renderer?.source === panorama) {
    const { gl } = renderer;
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, 1, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, null);
    renderer.source = undefined;
  }
  if (panorama instanceof ImageBitmap) panorama.close();
}

function getInlinePanoramaRenderer(): PanoramaRenderer | null {
  const canvas = document.createElement('canvas');
  // The picture is copied right after it has been drawn.
  const gl = canvas.getContext('webgl2', { alpha: false, depth: false, antialias: false });
  if (!gl) return null;
  try {
    const program = linked(gl);
    gl.useProgram(program);
    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
    gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]), gl.STATIC_DRAW);
    const corner = gl.getAttribLocation(program, 'corner');
    gl.enableVertexAttribArray(corner);
    gl.vertexAttribPointer(corner, 2, gl.FLOAT, false, 0, 0);
    gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
    // The two ends meet. The poles don't, and are kept apart where they are read.
    for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) gl.texParameteri(gl.TEXTURE_2D, side, gl.REPEAT);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
    const at = (name: string) => gl.getUniformLocation(program, name);
    return { canvas, gl, uniforms: { shape: at('shape'), turn: at('turn'), onto: at('onto') } };
  } catch (failure) {
    console.warn('[panorama-inline]', failureText(failure));
    return null;
  }
}

function linked(gl: WebGL2RenderingContext): WebGLProgram {
  const program = gl.createProgram();
  for (const [type, source] of [
    [gl.VERTEX_SHADER, CORNERS],
    [gl.FRAGMENT_SHADER, RAYS],
  ] as const) {
    const shader = gl.createShader(type);
    if (!shader) throw new Error('全景着色器编译失败');
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) {
      throw new Error(gl.getShaderInfoLog(shader) || '全景着色器编译失败');
    }
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) {
    throw new Error(gl.getProgramInfoLog(program) || '全景着色器链接失败');
  }
  return program;
}

function upload(into: PanoramaRenderer, panorama: Picture): void {
  const { gl } = into;
  const most = gl.getParameter(gl.MAX_TEXTURE_SIZE);
  const fitting = most ? displayCopy(panorama, most) : panorama;
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, fitting);
  into.source = panorama;
}

/** Leads from a spot of a panorama as the user sees it to the same one as it is stored, both 1 wide and 1 high. */
function ontoStored(panorama: Picture, turned: MediaTransform): number[] {
  const size = pictureSize(panorama);
  const seen = laidDown({ x: 0, y: 0, width: 0, height: 0 }, size, turned, 1);
  const corners = [0, 1].flatMap((x) => [0, 1].map((y) => seen.point({ x, y })));
  const [width, height] = [Math.max(...corners.map(({ x }) => x)), Math.max(...corners.map(({ y }) => y))];
  const onto = new Konva.Transform();
  onto.scale(0.5 / width, 0.5 / height);
  onto.translate(width, height);
  onto.multiply(seen);
  const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = onto.invert().getMatrix();
  return [a, b, 0, c, d, 0, e, f, 1];
}
