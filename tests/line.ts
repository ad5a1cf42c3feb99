import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';

/** A request that was held up. */
export interface Held {
  /** Resolves when the request has arrived. */
  readonly came: Promise<void>;
  /** Lets the request go on. */
  release(): void;
}

/** A breakable connection between a device and the service, as a proxy. */
export class Line {
  private readonly sockets = new Set<Socket>();
  private answers = true;
  /** Requests to hold up, by their beginning. */
  private readonly waits: { start: string; hold: (go: () => void) => void }[] = [];
  private port = 0;
  private readonly server = createServer((client) => {
    let service = this.reach(client);
    client.on('data', (data) => {
      const at = this.waits.findIndex(({ start }) => data.subarray(0, start.length).equals(Buffer.from(start)));
      if (at < 0) return void service.write(data);
      // The service would close an idle connection, so a new one is opened afterwards.
      service.removeAllListeners('close').destroy();
      client.pause();
      this.waits.splice(at, 1)[0].hold(() => {
        // The page was closed meanwhile, which ended the request.
        if (client.destroyed) return;
        service = this.reach(client);
        service.write(data);
        client.resume();
      });
    });
    this.keep(client, () => service.destroy());
  });

  constructor(private readonly to: number) {}

  /** Connects to the service and passes its answers on. */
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

  /** Starts, or works again after `cut`. */
  async open(): Promise<void> {
    this.answers = true;
    this.server.listen(this.port, '127.0.0.1');
    await once(this.server, 'listening');
    this.port = (this.server.address() as AddressInfo).port;
  }

  /** Requests still reach the service, but no answers come back. */
  deafen(): void {
    this.answers = false;
  }

  /** Holds up the next request that begins like this, as "POST /api/messages/", until it is released. */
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
