import { type Html, html } from '#kit/html';
import './ring.css';

export interface RingPart {
  /** The part of the ring, from 0 to 1. */
  share: number;
  /** `--c` of the surrounding element by default. */
  colour?: string;
  /** The rest of the ring, without data. */
  rest?: boolean;
}

const GAP = 4.2;

/** A ring diagram around a number. Screen readers skip it, so its data must also stand beside it in words. */
export function ring(parts: RingPart[], middle: Html): Html {
  const gap = parts.length > 1 ? GAP : 0;
  let from = 0;
  const arcs = parts.map(({ share, colour, rest }) => {
    const start = from;
    from += 100 * share;
    return html`<circle cx="50" cy="50" r="45" pathLength="100" class="${rest && 'rest'}" ${colour && html`style="--c:${colour}"`} stroke-dasharray="${Math.max(0.01, 100 * share - gap)} 100" stroke-dashoffset="${-start - gap / 2}"/>`;
  });
  return html`<div class="parts-ring"><svg viewBox="0 0 100 100" aria-hidden="true">${arcs}</svg>${middle}</div>`;
}
