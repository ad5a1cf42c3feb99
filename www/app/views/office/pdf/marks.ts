/** Fractions of the page's width and height, from its top left corner. So marks keep their place at any zoom. */
export type Point = readonly [x: number, y: number];

/** A freehand line. */
export interface Stroke {
  kind: 'pen' | 'marker';
  colour: string;
  /** Widths and sizes are in 1/600 of the page's width. */
  width: number;
  points: Point[];
}

/** A white or outlined rectangle. */
export interface Box {
  kind: 'white' | 'frame';
  colour: string;
  width: number;
  from: Point;
  to: Point;
}

export interface Words {
  kind: 'text';
  colour: string;
  size: number;
  at: Point;
  text: string;
}

export type Mark = Stroke | Box | Words;

/** Draws the marks on the canvas. */
export function drawMarks(canvas: HTMLCanvasElement, marks: readonly Mark[]): void {
  const pen = canvas.getContext('2d')!;
  pen.save();
  pen.resetTransform();
  pen.lineCap = pen.lineJoin = 'round';
  pen.textBaseline = 'top';
  for (const mark of marks) {
    pen.strokeStyle = pen.fillStyle = mark.kind === 'white' ? '#fff' : mark.colour;
    pen.globalAlpha = mark.kind === 'marker' ? 0.35 : 1;
    if (mark.kind === 'text') write(pen, mark);
    else if ('points' in mark) stroke(pen, mark);
    else rectangle(pen, mark);
  }
  pen.restore();
}

type Pen = CanvasRenderingContext2D;

const unit = ({ canvas }: Pen): number => canvas.width / 600;

const onCanvas = ({ canvas }: Pen, [x, y]: Point): [number, number] => [x * canvas.width, y * canvas.height];

function stroke(pen: Pen, { kind, width, points }: Stroke): void {
  pen.lineWidth = width * unit(pen) * (kind === 'marker' ? 5 : 1);
  pen.beginPath();
  for (const point of points) pen.lineTo(...onCanvas(pen, point));
  if (points.length === 1) {
    // A line without length draws nothing, but a tap should leave a dot.
    const [x, y] = onCanvas(pen, points[0]);
    pen.lineTo(x + 0.5, y);
  }
  pen.stroke();
}

function rectangle(pen: Pen, { kind, width, from, to }: Box): void {
  const [x, y] = onCanvas(pen, from);
  const [right, bottom] = onCanvas(pen, to);
  pen.lineWidth = width * unit(pen);
  if (kind === 'white') pen.fillRect(x, y, right - x, bottom - y);
  else pen.strokeRect(x, y, right - x, bottom - y);
}

function write(pen: Pen, { size, at, text }: Words): void {
  const [x, y] = onCanvas(pen, at);
  const height = size * unit(pen);
  pen.font = `${height}px Arial, sans-serif`;
  text.split('\n').forEach((line, index) => {
    pen.fillText(line, x, y + index * height * 1.25);
  });
}
