import type { Chat } from '../types';

/** A chat in an export with several chats. */
export interface ExportedChat {
  index: number;
  name: string;
  /** How many messages. */
  count: number;
  /** "personal_chat", "saved_messages", or a kind of group. */
  type: string;
}

/** A writer in an exported chat. */
export interface ExportAuthor {
  key: string;
  name: string;
  count: number;
  /** The service takes this writer for the user. */
  me: boolean;
}

/** The content of an uploaded export. */
export interface ExportAnalysis {
  /** Identifies the export in the requests that follow. */
  token: string;
  /** "telegram", or else WhatsApp. */
  source: string;
  title: string;
  count: number;
  first_date: number;
  last_date: number;
  /** Files in the export, and those that it only mentions. */
  media: number;
  missing: number;
  media_in_archive: boolean;
  /** There are more messages than can be imported. */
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
