import type { IncomingMessage } from 'node:http';
import type { Tables } from './database';

/** A device that is signed in, and whose it is. Areas keep both. */
export type Session = Tables['sessions'];
export type Person = Tables['users'];

/** What a device shows to say whose it is. */
export const tokenOf = ({ headers }: IncomingMessage): string => headers.authorization?.replace(/^Bearer /, '') ?? '';

/** What the ground asks about those who come. `main.ts` passes it in, since nothing here knows an area. */
export interface Guests {
  /** Who has a token. */
  find: (token: string | null | undefined) => { session: Session; me: Person } | undefined;
  /** Notes that a device is in use, and where. */
  note: (session: Session, address: string) => void;
}
