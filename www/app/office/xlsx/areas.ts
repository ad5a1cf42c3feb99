/*
 * Turns the text of a cell range into an `Area` and back.
 */
import { type Area, addr, parseAddr } from '../book';

/** "A1:C3", or "A1" */
export function readArea(text: string): Area | null {
  // Without a colon, both corners are the same cell.
  const [first, last = first] = text.split(':');
  const [from, to] = [parseAddr(first), parseAddr(last)];
  return from && to ? { from, to } : null;
}

export function areaText({ from, to }: Area): string {
  const first = addr(from.c, from.r);
  const last = addr(to.c, to.r);
  return first === last ? first : `${first}:${last}`;
}
