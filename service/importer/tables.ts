import type { ExportAnalysis } from '#common/records/importer';
import type { Step } from '../base/steps';

/** What is known about an export after reading it. */
export type Analysis = Omit<ExportAnalysis, 'token' | 'too_many' | 'authors'>;

/** An import: read, waiting for the other person's consent, running or done. */
export interface ImportRow {
  id: number;
  token: string;
  user_id: number;
  /** The uploaded export, and the folder of the history in it. */
  upload: string;
  root: string;
  found: Analysis;
  state: 'read' | 'asked' | 'coming' | 'done';
  /** The authors who are the user, and the other person with their author key. */
  own: string[];
  peer_id?: number;
  peer_key?: string;
  chat_id?: number;
  /** The message with the request, in the private chat. */
  message_id?: number;
  /** The first of the ids reserved for its messages. */
  base?: number;
}

/** An author in an import who has no account here. */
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
