import type { Face } from '#common/types';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { nameHtml, vb } from '#kit/names';
import { type Named, namedFor } from '#kit/rows';
import './meet.css';

interface MeetOptions {
  /** The act of a tap on the card. */
  act: string;
  sub: string;
  /** More lines beneath `sub`. */
  more?: Html | false;
  /** The button at the bottom: to become friends, to subscribe. */
  button(named: Named): Html;
  size?: number;
  online?: boolean;
  /** The card's place among others, which appear one after another. */
  at?: number;
}

/** A card that suggests a person or channel, with their id in `data-id`. */
export const meetCard = (face: Face, { act, sub, more, button, size = 64, online, at }: MeetOptions): Html => html`
  <article class="meet" data-id="${face.id}" ${at !== undefined && html`style="--i:${at}"`}>
    <button type="button" data-act="${act}">
      ${avatar(face, size, { online })}<span class="line">${nameHtml(face, 'name')}${vb(face)}</span><small>${sub}</small>${more}
    </button>
    ${button(namedFor(face.name ?? face.title ?? ''))}
  </article>`;
