import type { MediaOf, MessageType } from '#common/types';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import type { MessageRow } from './tables';

/** A kind of message. */
export interface Kind<Media = MediaOf[MessageType]> {
  /**
   * Returns the media to keep of what a client sent, so that it can't make up what the service knows better. Without `check`, only
   * the service can send this kind.
   */
  check?: (service: Service, sent: Body) => Media | undefined;
  /** The media for one reader, when readers see different things. */
  show?: (service: Service, message: MessageRow, reader: number) => Media | undefined;
  /** The media of a forwarded copy, if it must not carry everything. */
  copied?: (message: MessageRow) => Media;
  /** The longest text, if it isn't the usual limit. */
  longest?: number;
}

declare module '../base/service' {
  interface Area {
    /** The kinds of messages that this area adds. */
    kinds?: { [T in MessageType]?: Kind<MediaOf[T]> };
  }
}

export function kindOf({ areas }: Service, type: unknown): Kind | undefined {
  if (typeof type !== 'string') return undefined;
  for (const { kinds } of areas) if (kinds && Object.hasOwn(kinds, type)) return kinds[type as MessageType] as Kind;
  return undefined;
}
