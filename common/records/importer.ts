import type { Chat } from '../types';

/** One of the chats of an export that holds several. */
export interface ExportedChat {
  index: number;
  name: string;
  /** How many messages. */
  count: number;
  /** "personal_chat", "saved_messages", or else a group. */
  type: string;
}

/** Somebody who wrote in an exported chat. */
export interface ExportAuthor {
  key: string;
  name: string;
  count: number;
  /** The service takes them for the user. */
  me: boolean;
}

/** What the service has read in an export. */
export interface ExportAnalysis {
  /** The handle by which its import is asked for. */
  token: string;
  /** "telegram", or else WhatsApp. */
  source: string;
  title: string;
  count: number;
  first_date: number;
  last_date: number;
  /** Files that came along, and those that the export only names. */
  media: number;
  missing: number;
  media_in_archive: boolean;
  /** Longer than what can be imported. */
  too_many: boolean;
  authors: ExportAuthor[];
}

export interface ExportChoice {
  choose: ExportedChat[];
}

export interface ImportAnswer {
  chat: Chat;
  /** The other person has to agree first. */
  pending: boolean;
  imported: number;
  media: number;
}
