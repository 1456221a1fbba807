/** Writes a text across the middle of a picture, and small into its corner. */
export function addWatermark(canvas: HTMLCanvasElement, text: string): void {
  const context = canvas.getContext('2d');
  if (!context) throw new Error('图片过大，无法生成');
  const { width, height } = canvas;
  // Scales with the width alone: a canvas 2800 pixels wide gets letters of 100 pixels in the
  // middle and of 55 in the corner.
  const size = Math.round(width / 28);

  context.save();
  context.translate(width / 2, height / 2);
  context.rotate(-Math.PI / 9);
  context.font = `500 ${size}px "VIRDA Sans", sans-serif`;
  context.textAlign = 'center';
  context.fillStyle = 'rgba(128, 124, 118, 0.28)';
  context.fillText(text, 0, 0);
  // Back to the plain coordinates, or the corner text would be shifted and tilted too.
  context.restore();

  context.font = `400 ${Math.round(size * 0.55)}px "VIRDA Sans", sans-serif`;
  context.textAlign = 'right';
  context.fillStyle = 'rgba(128, 124, 118, 0.4)';
  context.fillText(text, width - 24, height - 20);
}
