import type { ExportAnalysis } from '#common/records/importer';
import type { Step } from '../base/steps';

/** What a reader has found in an export. */
export type Analysis = Omit<ExportAnalysis, 'token' | 'too_many' | 'authors'>;

/** A history on its way here: read, then asked for in a private chat, then brought in. */
export interface ImportRow {
  id: number;
  token: string;
  user_id: number;
  /** The exported file, among the uploaded ones, and the folder in it from which its paths go. */
  upload: string;
  root: string;
  found: Analysis;
  state: 'read' | 'asked' | 'coming' | 'done';
  /** The authors who are the user, and the one who is the other person. */
  own: string[];
  peer_id?: number;
  peer_key?: string;
  chat_id?: number;
  /** The request, in the chat of the two. */
  message_id?: number;
  /** The first of the numbers that are kept free for its messages. */
  base?: number;
}

/** Somebody in an imported history who has no account here. */
export interface AuthorRow {
  id: number;
  import_id: number;
  key: string;
  name: string;
}

declare module '../base/database' {
  interface Tables {
    imports: ImportRow;
    import_authors: AuthorRow;
  }
}

declare module '../messages/tables' {
  interface MessageRow {
    import_id?: number;
    author_id?: number;
  }
}

export const steps: Step[] = [
  `CREATE TABLE imports (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     token TEXT NOT NULL UNIQUE,
     user_id INTEGER NOT NULL,
     upload TEXT NOT NULL,
     root TEXT NOT NULL,
     found JSON NOT NULL,
     state TEXT NOT NULL,
     own JSON NOT NULL DEFAULT '[]',
     peer_id INTEGER,
     peer_key TEXT,
     chat_id INTEGER,
     message_id INTEGER REFERENCES messages ON DELETE SET NULL,
     base INTEGER
   );
   CREATE INDEX imports_by_message ON imports (message_id);
   CREATE TABLE import_authors (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     import_id INTEGER NOT NULL REFERENCES imports ON DELETE CASCADE,
     key TEXT NOT NULL,
     name TEXT NOT NULL,
     UNIQUE (import_id, key)
   );
   ALTER TABLE messages ADD COLUMN import_id INTEGER;
   ALTER TABLE messages ADD COLUMN author_id INTEGER;
   CREATE INDEX messages_by_import ON messages (import_id, id) WHERE import_id IS NOT NULL;`,
];
