import type { ChannelKind, Overwrites, ServerChannel } from '#common/records/server';
import { opens } from '#kit/opens';
import type { ServerBase } from '../base';
import { kindOf } from './grouping';

/** The channel or category whose rights are being edited. */
export interface OverwriteTarget {
  kind: 'channel' | 'category';
  /** A channel's id; the general channel has 0. */
  id?: number;
  title: string;
  chKind?: ChannelKind;
  /** The rights that apply. A channel without its own has those of its category. */
  overwrites: Overwrites | null;
  category: string | null;
}

export function channelTarget({ data }: ServerBase, before: ServerChannel): OverwriteTarget {
  // The caller's record may be old, if its sheet was open for long.
  const channel = data?.channels.find(({ id }) => id === before.id) ?? before;
  const { id, title, category } = channel;
  const overwrites = channel.overwrites ?? data?.category_overwrites[category ?? ''] ?? null;
  return { kind: 'channel', id, title, chKind: kindOf(channel), category, overwrites };
}

export const categoryTarget = ({ data }: ServerBase, name: string): OverwriteTarget => ({
  kind: 'category',
  title: name,
  category: null,
  overwrites: data?.category_overwrites[name] ?? null,
});

/** The same channel or category in the server's newest record. */
export function targetNow(server: ServerBase, target: OverwriteTarget): OverwriteTarget {
  const channel = server.data?.channels.find(({ id }) => id === target.id);
  if (target.kind === 'category') return categoryTarget(server, target.title);
  return channel ? channelTarget(server, channel) : target;
}

export const openOverwrites = opens(async () => (await import('../rights/overwrites')).openOverwrites);
