import { existsSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Person } from './guests';
import type { Service } from './service';

/** The folder `service/` with its files, whether this runs from there or was built. */
function sources(): string {
  const here = fileURLToPath(new URL('.', import.meta.url));
  return [join(here, '..'), join(here, '../../service')].find((folder) => existsSync(join(folder, 'base'))) as string;
}

/** What helps the areas to fill a new data folder. Nothing of it waits, so that the folder has all of it or nothing. */
export class Seed {
  readonly now = Date.now();
  private uploads = new Map<string, string>();

  /** `find` knows people by their names, and `store` puts what no file holds among the uploaded ones and gives its address. */
  constructor(
    readonly service: Service,
    private find: (name: string) => Person | undefined,
    readonly store: (content: string | Buffer, mime: string, name: string) => string,
  ) {}

  user(name: string): Person {
    const found = this.find(name);
    if (!found) throw new Error(`Nobody is called ${name}: does this area need the one that brings them?`);
    return found;
  }

  /** What a file of the service's folders holds. */
  read(path: string): Buffer {
    return readFileSync(join(sources(), path));
  }

  /** Puts a file among the uploaded ones and gives its address: `seed.upload('music/seed/rain.mp3', 'audio/mpeg')`. */
  upload(path: string, mime: string, name = basename(path)): string {
    const key = `${path} ${name}`;
    let address = this.uploads.get(key);
    if (!address) this.uploads.set(key, (address = this.store(this.read(path), mime, name)));
    return address;
  }
}
