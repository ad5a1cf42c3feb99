import type { MediaOf, MessageType } from '#common/types';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import type { MessageRow } from './tables';

/** A kind of message. */
export interface Kind<Media = MediaOf[MessageType]> {
  /**
   * What of the media that came is kept: what the service knows better itself doesn't come from outside. Without this,
   * people can't send such messages: the service makes them.
   */
  check?: (service: Service, sent: Body) => Media | undefined;
  /** The media as one reader gets them, when readers see different things. */
  show?: (service: Service, message: MessageRow, reader: number) => Media | undefined;
  /** What of the media goes with a copy, where not everything may: whoever passes it on learns nothing by it. */
  copied?: (message: MessageRow) => Media;
  /** The most characters of its text, where that isn't what people can write. */
  longest?: number;
}

declare module '../base/service' {
  interface Area {
    /** The kinds of message that this area brings. */
    kinds?: { [T in MessageType]?: Kind<MediaOf[T]> };
  }
}

export function kindOf({ areas }: Service, type: unknown): Kind | undefined {
  if (typeof type !== 'string') return undefined;
  for (const { kinds } of areas) if (kinds && Object.hasOwn(kinds, type)) return kinds[type as MessageType] as Kind;
  return undefined;
}
