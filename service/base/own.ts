import type { Service } from './service';

/** What each service has for itself while it runs. Several may run in one process, and their people have the same numbers. */
export function ownOf<T extends object>(make: (service: Service) => T): (service: Service) => T {
  const made = new WeakMap<Service['db'], T>();
  return (service) => {
    const own = made.get(service.db) ?? make(service);
    made.set(service.db, own);
    return own;
  };
}
