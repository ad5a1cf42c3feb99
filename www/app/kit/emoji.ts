import { graphemes } from '#common/messages/letters';
import { mediaUrl } from '#core/address';
import { onAdded } from './added';
import { type Html, html } from './html';

/** The quick reactions, in the order of the message menu. */
export const REACTIONS = ['❤️', '👍', '😂', '🔥', '😮', '😢', '👏', '🎉', '🤔', '😍', '💯', '🙏'];

/** The file name of an emoji: its code points, with joiners and variation selectors. */
export const ecode = (emoji: string): string => Array.from(emoji, (sign) => sign.codePointAt(0)?.toString(16)).join('_');

export const emojiUrl = (emoji: string): string => mediaUrl(`/emoji/${ecode(emoji)}.webp`);

/** An animated emoji. The plain character shows until the picture has loaded. */
export function animEmoji(emoji: string, size = 64, cls = ''): Html {
  // One character only: statuses and stickers come from outside, and a long text would cover the page.
  const [clean = ''] = graphemes(emoji.replace(/[<>&"]/g, ''));
  return html`<span class="ae ${cls}" style="--s:${size}px"><b>${clean}</b><img alt="" decoding="async" draggable="false" data-ae="${emojiUrl(clean)}"></span>`;
}

const isPicture = (target: EventTarget | null): target is HTMLImageElement => target instanceof HTMLImageElement && !!target.dataset.ae;

document.addEventListener('load', ({ target }) => isPicture(target) && target.parentElement?.classList.add('ok'), true);
// The service has no picture of this emoji: the plain character stays.
document.addEventListener('error', ({ target }) => isPicture(target) && target.remove(), true);

/** Pictures far outside the window are unloaded, which stops their animation and frees their memory. */
const near = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting } of entries) {
      const picture = target as HTMLImageElement;
      if (isIntersecting && !picture.hasAttribute('src')) picture.src = picture.dataset.ae as string;
      else if (!isIntersecting && picture.hasAttribute('src') && picture.complete) {
        picture.removeAttribute('src');
        picture.parentElement?.classList.remove('ok');
      }
    }
  },
  { rootMargin: '150px' },
);

onAdded('img[data-ae]', (picture) => near.observe(picture));
