import { notYet } from '#core/notyet';
import type { ServerBase } from './base';
import { kindOf } from './grouping';
import type { ChannelKind, Overwrites, ServerChannel } from './types';

/** The channel or category whose rights are edited. */
export interface OverwriteTarget {
  kind: 'channel' | 'category';
  /** Of a channel; the general one is 0. */
  id?: number;
  title: string;
  chKind?: ChannelKind;
  /** What counts there now: a channel that follows its category has the category's set. */
  overwrites: Overwrites | null;
  category: string | null;
}

export const channelTarget = ({ data }: ServerBase, channel: ServerChannel): OverwriteTarget => ({
  ...{ kind: 'channel', id: channel.id, title: channel.title, chKind: kindOf(channel), category: channel.category },
  overwrites: channel.overwrites ?? data?.category_overwrites[channel.category ?? ''] ?? null,
});

export const categoryTarget = ({ data }: ServerBase, name: string): OverwriteTarget => ({
  ...{ kind: 'category', title: name, category: null, overwrites: data?.category_overwrites[name] ?? null },
});

export const openOverwrites = notYet<[server: ServerBase, target: OverwriteTarget]>('openOverwrites');
