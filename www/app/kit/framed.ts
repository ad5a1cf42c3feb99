import type { Grip, Point } from './fingers';

export interface Size {
  w: number;
  h: number;
}

/** The picture, its frame, and the range of its scale. */
export interface Bounds {
  /** At a scale of 1. */
  picture: Size;
  frame: Size;
  least: number;
  most: number;
}

const between = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value));

/**
 * The position and scale of a picture that is moved behind a frame. It leaves no gap in the frame as long as it is large enough.
 * Coordinates count from the frame's centre.
 */
export class Framed implements Point {
  scale = 1;
  x = 0;
  y = 0;
  private held = { x: 0, y: 0, span: 0, scale: 1 };

  constructor(private readonly bounds: () => Bounds) {}

  /** Moves the picture back if there is a gap. */
  settle(): void {
    const { picture, frame } = this.bounds();
    const room = { x: Math.max(0, (picture.w * this.scale - frame.w) / 2), y: Math.max(0, (picture.h * this.scale - frame.h) / 2) };
    this.x = between(this.x, -room.x, room.x);
    this.y = between(this.y, -room.y, room.y);
  }

  moveBy(x: number, y: number): void {
    this.x += x;
    this.y += y;
    this.settle();
  }

  /** Zooms around a point. */
  zoomTo(scale: number, { x, y }: Point = { x: 0, y: 0 }): void {
    const { least, most } = this.bounds();
    const next = between(scale, least, most);
    const factor = next / this.scale;
    this.scale = next;
    this.x = x - (x - this.x) * factor;
    this.y = y - (y - this.y) * factor;
    this.settle();
  }

  /** Call when a finger touches or leaves. */
  take({ x, y, span }: Grip): void {
    this.held = { x, y, span, scale: this.scale };
  }

  /** Moves the picture with one finger; two also zoom it. */
  follow({ x, y, span }: Grip): void {
    this.moveBy(x - this.held.x, y - this.held.y);
    if (span) this.zoomTo((this.held.scale * span) / this.held.span, { x, y });
    Object.assign(this.held, { x, y });
  }
}
