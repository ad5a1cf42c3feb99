/*
 * Fills a search box with a row for the exact tag and chips for known tags, and opens the tag page
 * on a click. The row is drawn before the service is asked, so it can be used while the chips
 * load.
 */
import { fill, type Html, html, none } from '#kit/html';
import { row } from '#kit/rows';
import { emptyState } from '#kit/states';
import { similarHashtags, topHashtags } from './known';
import { openHashtag } from './page';
import './hashtags.css';

const MOST = 16;

export async function searchHashtags(box: HTMLElement, tag: string, signal: AbortSignal): Promise<void> {
  // One character gets no row, because the tag page needs at least two.
  const exact =
    tag.length > 1 ? row('tag', `Искать #${tag}`, { icon: 'hash', tint: 'orange', id: tag, sub: 'В чатах, каналах и ленте' }) : none;
  const draw = (rest: Html) => fill(box, html`${exact}${rest}`);
  draw(html`<div class="tags-wait"><span class="spin"></span></div>`);
  // The listener sits on the box, so it outlasts each new filling and ends with the signal.
  box.addEventListener(
    'click',
    ({ target }) => {
      const chosen = (target as Element).closest<HTMLElement>('[data-act="tag"]')?.dataset.id;
      if (chosen) openHashtag(chosen);
    },
    { signal },
  );
  const known = (await (tag ? similarHashtags(tag) : topHashtags())).slice(0, MOST);
  // A newer search may own the box by now.
  if (signal.aborted) return;
  if (known.length)
    draw(html`
      <h2 class="section">${tag ? 'Похожие хэштеги' : 'Популярные хэштеги'}</h2>
      <div class="tags-chips">${known.map((one) => html`<button type="button" class="chip" data-act="tag" data-id="${one.tag}">#${one.tag}<small>${one.count}</small></button>`)}</div>`);
  else draw(tag ? none : emptyState('hash', 'Поиск по хэштегам', 'Введите тег после #, например #новости'));
}
