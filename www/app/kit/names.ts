import { NAME_STYLES } from '#common/people/namestyles';
import type { Chat, Face, User } from '#common/types';
import { animEmoji } from './emoji';
import { type Html, html, none } from './html';
import { type IconName, icon } from './icons';

/** The badges after a name: verification, then the emoji status or the premium star. */
export function vb(face: Face): Html {
  const star = face.premium ? html`<span class="pbadge" title="Premium">⭐</span>` : none;
  return html`${face.verified && icon('verified', 17, 'vbadge')}${face.emoji_status ? animEmoji(face.emoji_status, 20, 'estatus') : star}`;
}

/** A name in its premium colours, if it has any. */
export function nameHtml(face: Face, cls = ''): Html {
  const style = NAME_STYLES.includes(face.name_style ?? '') ? `nm nm-${face.name_style}` : '';
  return html`<span class="${`${cls} ${style}`.trim()}">${face.name || face.title}</span>`;
}

type Titled = Partial<Pick<Chat, 'type' | 'server' | 'peer'>> & Partial<Pick<User, 'is_bot'>>;

const kindOf = (chat: Titled): [IconName, number] | null => {
  if (chat.type === 'channel') return ['megaphone', 16];
  if (chat.server) return ['gamepad', 17];
  if (chat.type === 'group') return ['group', 17];
  return chat.peer?.is_bot ? ['bot', 17] : null;
};

/** The icon before a chat's title that shows its kind. */
export function titleIcons(chat: Titled): Html {
  const kind = kindOf(chat);
  return kind ? icon(...kind) : none;
}
