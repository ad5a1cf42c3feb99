import * as preview from '#common/messages/preview';
import type { Chat } from '#common/types';
import { seal } from '../account/seal';
import { state } from '../state';
import { isMadeUp, MADE_UP } from './unsealed';

/** The words for a call, from the user's side. */
export const callLabel = (message: Parameters<typeof preview.callLabel>[0]): string => preview.callLabel(message, state.me?.id);

/** A message in one line of plain text, for lists, quotes and notifications. */
export const previewText = (message: preview.Previewed | null | undefined): string =>
  message && isMadeUp(message) ? MADE_UP : preview.previewText(message, state.me?.id);

/** What notices show for a protected chat, or for any while the application is locked. Null where nothing is hidden. */
export const maskOf = ({ locked, hidden }: Pick<Chat, 'locked' | 'hidden'>): { title: string; text: string } | null =>
  preview.maskOf({ locked: locked || seal.on, hidden });
