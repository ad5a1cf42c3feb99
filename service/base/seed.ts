import { existsSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Person } from './guests';
import type { Service } from './service';

/** The folder `service/`, in the sources or beside the built service. */
function sources(): string {
  const here = fileURLToPath(new URL('.', import.meta.url));
  return [join(here, '..'), join(here, '../../service')].find((folder) => existsSync(join(folder, 'base'))) as string;
}

/** Helps areas fill a new data folder. All of it is synchronous, in one transaction: the folder gets everything or nothing. */
export class Seed {
  readonly now = Date.now();
  private uploads = new Map<string, string>();

  /** `find` finds people by name. `store` saves generated content as an upload and returns its address. */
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

  /** The content of a file in `service/`. */
  read(path: string): Buffer {
    return readFileSync(join(sources(), path));
  }

  /** Uploads a file from `service/` and returns its address: `seed.upload('music/seed/rain.mp3', 'audio/mpeg')`. */
  upload(path: string, mime: string, name = basename(path)): string {
    const key = `${path} ${name}`;
    let address = this.uploads.get(key);
    if (!address) this.uploads.set(key, (address = this.store(this.read(path), mime, name)));
    return address;
  }
}
