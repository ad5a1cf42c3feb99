import type { IncomingMessage } from 'node:http';
import type { Tables } from './database';

/** A signed-in device, and its user. */
export type Session = Tables['sessions'];
export type Person = Tables['users'];

/** The token of a request. */
export const tokenOf = ({ headers }: IncomingMessage): string => headers.authorization?.replace(/^Bearer /, '') ?? '';

/** What `base` has to ask about devices. `main.ts` passes it in, since `base` imports no area. */
export interface Guests {
  /** The device and user that a token belongs to. */
  find: (token: string | null | undefined) => { session: Session; me: Person } | undefined;
  /** Remembers when and from which address a device was last used. */
  note: (session: Session, address: string) => void;
}
