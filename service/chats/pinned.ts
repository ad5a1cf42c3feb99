import type { Service } from '../base/service';
import { messageForEach } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { isVisible } from '../messages/visible';
import { tellChat } from './members';

/** Tells every member which message is pinned now, as far as they can see it. */
export function tellPinned(service: Service, id: number, message: MessageRow | null): void {
  const record = message && messageForEach(service, message);
  tellChat(service, id, 'chat', (reader) => {
    const seen = message && isVisible(service, message, service.db.get('members', id, reader));
    return { id, pinned_message: seen && record ? record(reader) : null };
  });
}
