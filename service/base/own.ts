import type { Service } from './service';

/** State in memory, separate for each service: tests run several in one process, and their users have the same ids. */
export function ownOf<T extends object>(make: (service: Service) => T): (service: Service) => T {
  const made = new WeakMap<Service['db'], T>();
  return (service) => {
    const own = made.get(service.db) ?? make(service);
    made.set(service.db, own);
    return own;
  };
}
