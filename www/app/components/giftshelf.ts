import { api } from '#core/api';
import { animEmoji } from '#kit/emoji';
import { h, html } from '#kit/html';
import { emptyState } from '#kit/states';

interface Gift {
  name: string;
  emoji: string;
}

/** Somebody's gifts, to stand in their profile; null when they can't be read. On the `own` shelf they can be sold, passed on and hidden. */
export async function giftsSection(userId: number, own: boolean): Promise<HTMLElement | null> {
  const gifts = await api.get<Gift[]>(`/api/users/${userId}/gifts`).catch(() => null);
  if (!gifts) return null;
  const none = own ? 'Здесь появятся подарки, которые вам отправят' : 'Подарков пока нет';
  return h(
    html`<div>${gifts.length ? gifts.map(({ name, emoji }) => html`<div class="item">${animEmoji(emoji, 40)}${name}</div>`) : emptyState('gift', none)}</div>`,
  );
}
