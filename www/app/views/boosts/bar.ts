import type { BoostStatus } from '#common/records/boosts';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import './boosts.css';

/** How much of the way to the next level is done, in percent; at the highest it is all done. */
export const doneOf = ({ votes, prev, next }: Pick<BoostStatus, 'votes' | 'prev' | 'next'>): number =>
  next ? Math.min(100, Math.round(((votes - prev) / Math.max(1, next - prev)) * 100)) : 100;

/** The bar between two levels, whose names stand above it unless it is a small one. */
export function levelBar(status: BoostStatus, small = false): Html {
  const { level, votes, next } = status;
  const done = doneOf(status);
  const label = html`${icon('bolt', 16)}${votes}${!!next && ` / ${next}`}`;
  const ends = html`<div class="level-ends"><span>Ур. ${level}</span><span>${next ? `Ур. ${level + 1}` : 'Максимум'}</span></div>`;
  // The label is there twice, once for each ground.
  return html`
    ${!small && ends}
    <div class="level" style="--p:${done}%" role="progressbar" aria-label="До следующего уровня" aria-valuenow="${done}"><span>${label}</span><span aria-hidden="true">${label}</span></div>`;
}
