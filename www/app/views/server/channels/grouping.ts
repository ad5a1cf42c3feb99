import type { ChannelKind, Layout, ServerChannel, ServerData } from '#common/records/server';
import type { IconName } from '#kit/icons';

export const KIND: Record<ChannelKind, { icon: IconName; label: string; about: string }> = {
  text: { icon: 'hash', label: 'Текстовый', about: 'Сообщения, фото, файлы, стикеры' },
  voice: { icon: 'speaker', label: 'Голосовой', about: 'Заходите и общайтесь голосом в любой момент' },
  video: { icon: 'video', label: 'Видео', about: 'Комната с камерами и демонстрацией экрана' },
  announce: { icon: 'megaphone', label: 'Объявления', about: 'Пишут только администраторы' },
};

export const kindOf = ({ general, kind }: Pick<ServerChannel, 'general' | 'kind'>): ChannelKind => (general ? 'text' : (kind ?? 'text'));
export const isVoice = (channel: Pick<ServerChannel, 'general' | 'kind'>): boolean => ['voice', 'video'].includes(kindOf(channel));

export interface Group {
  /** Null for channels without a category. */
  category: string | null;
  channels: ServerChannel[];
}

type Order = Pick<ServerData, 'categories' | 'channels'>;

/**
 * The channels by category, as all lists show them. Channels without a category come first, and so do those whose
 * category is missing in the list. Empty categories are included.
 */
export function groupsOf({ categories, channels }: Order): Group[] {
  const placed = (category: string | null) => ({ category, channels: channels.filter((one) => one.category === category) });
  const loose = channels.filter(({ category }) => category === null || !categories.includes(category));
  return [{ category: null, channels: loose }, ...categories.map(placed)];
}

const swapped = <T>(list: readonly T[], at: number, step: number): T[] | null => {
  const to = at + step;
  if (at < 0 || to < 0 || to >= list.length) return null;
  const next = [...list];
  [next[at], next[to]] = [next[to], next[at]];
  return next;
};

/** The order after moving a category up or down; null at the end of the list. */
export function categoryMoved({ categories }: Order, name: string, step: -1 | 1): Layout | null {
  const next = swapped(categories, categories.indexOf(name), step);
  return next && { categories: next };
}

/** The order after moving a channel up or down in its category; null at the end. */
export function channelMoved(order: Order, id: number, step: -1 | 1): Layout | null {
  const groups = groupsOf(order).map(({ channels }) => channels);
  const own = groups.findIndex((channels) => channels.some((one) => one.id === id));
  const next =
    own >= 0 &&
    swapped(
      groups[own],
      groups[own].findIndex((one) => one.id === id),
      step,
    );
  if (!next) return null;
  const all = groups.with(own, next).flat();
  return { categories: order.categories, channels: all.map(({ id, category }, at) => ({ id, category, position: at + 1 })) };
}
