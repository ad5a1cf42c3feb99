import type { Face } from '#common/types';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { nameHtml, vb } from '#kit/names';
import { type Named, namedFor } from '#kit/rows';
import './meet.css';

interface MeetOptions {
  /** What a tap on the card does. */
  act: string;
  sub: string;
  /** More lines beneath it. */
  more?: Html | false;
  /** The offer at the foot: to become friends, to subscribe. */
  button(named: Named): Html;
  size?: number;
  online?: boolean;
  /** Its place among cards that enter one after the other. */
  at?: number;
}

/** The card of a person or a channel that the user may want to know. It carries the id in `data-id`. */
export const meetCard = (face: Face, { act, sub, more, button, size = 64, online, at }: MeetOptions): Html => html`
  <article class="meet" data-id="${face.id}" ${at !== undefined && html`style="--i:${at}"`}>
    <button type="button" data-act="${act}">
      ${avatar(face, size, { online })}<span class="line">${nameHtml(face, 'name')}${vb(face)}</span><small>${sub}</small>${more}
    </button>
    ${button(namedFor(face.name ?? face.title ?? ''))}
  </article>`;
