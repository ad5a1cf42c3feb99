import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';

/** A request that was held up on its way. */
export interface Held {
  /** Resolves once it is there. */
  readonly came: Promise<void>;
  /** Lets it go on. */
  release(): void;
}

/** The way of one device to the service, which can break as a phone's does. */
export class Line {
  private readonly sockets = new Set<Socket>();
  private answers = true;
  /** Requests that are to be held up, by the beginning of each. */
  private readonly waits: { start: string; hold: (go: () => void) => void }[] = [];
  private port = 0;
  private readonly server = createServer((client) => {
    let service = this.reach(client);
    client.on('data', (data) => {
      const at = this.waits.findIndex(({ start }) => data.subarray(0, start.length).equals(Buffer.from(start)));
      if (at < 0) return void service.write(data);
      // The service would soon end a connection on which nothing comes.
      service.removeAllListeners('close').destroy();
      client.pause();
      this.waits.splice(at, 1)[0].hold(() => {
        // Its page has ended meanwhile, and the request with it.
        if (client.destroyed) return;
        service = this.reach(client);
        service.write(data);
        client.resume();
      });
    });
    this.keep(client, () => service.destroy());
  });

  constructor(private readonly to: number) {}

  /** Opens a way on to the service, and brings back what comes from there. */
  private reach(client: Socket): Socket {
    const service = connect(this.to, '127.0.0.1');
    service.on('data', (data) => this.answers && client.write(data));
    this.keep(service, () => client.destroy());
    return service;
  }

  private keep(socket: Socket, onClose: () => void): void {
    this.sockets.add(socket);
    socket.on('error', () => {});
    socket.on('close', () => {
      this.sockets.delete(socket);
      onClose();
    });
  }

  get url(): string {
    return `http://localhost:${this.port}/web/`;
  }

  /** Begins, or works again after it was cut. */
  async open(): Promise<void> {
    this.answers = true;
    this.server.listen(this.port, '127.0.0.1');
    await once(this.server, 'listening');
    this.port = (this.server.address() as AddressInfo).port;
  }

  /** What the device sends still arrives, but no answer comes back. */
  deafen(): void {
    this.answers = false;
  }

  /** Holds up the next request that begins like this, "POST /api/messages/", until it is released. All others pass it. */
  hold(start: string): Held {
    const held = new Promise<() => void>((hold) => this.waits.push({ start, hold }));
    return { came: held.then(() => {}), release: () => void held.then((go) => go()) };
  }

  async cut(): Promise<void> {
    this.server.close();
    for (const socket of this.sockets) socket.destroy();
    await once(this.server, 'close');
  }
}
