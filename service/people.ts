import { meOf } from './records';
import type { Service } from './service';

export function people(service: Service): void {
  const { routes } = service;
  routes.on('GET /api/me', ({ me }) => meOf(service, me));
  routes.on('GET /api/friends', () => ({ friends: [], incoming: [], outgoing: [] }));
}
