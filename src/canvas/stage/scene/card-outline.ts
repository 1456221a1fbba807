/** A card's outline in its own units. */
export interface Outline {
  width: number;
  height: number;
  radius: number;
}

/** The line around a card, in its units. */
export interface Border {
  color: string;
  width: number;
  dash: number[];
}

export function layOutline(pen: CanvasRenderingContext2D, { width, height, radius }: Outline): void {
  pen.beginPath();
  pen.roundRect(0, 0, width, height, radius);
}

/** Draws the border along the outline that has been laid. */
export function drawBorder(pen: CanvasRenderingContext2D, { color, width, dash }: Border): void {
  pen.strokeStyle = color;
  pen.lineWidth = width;
  pen.setLineDash(dash);
  pen.stroke();
}
