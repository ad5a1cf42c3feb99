import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';

/** The way of one device to the service, which can break as a phone's does. */
export class Line {
  private readonly sockets = new Set<Socket>();
  private answers = true;
  private port = 0;
  private readonly server = createServer((client) => {
    const service = connect(this.to, '127.0.0.1');
    for (const [from, to] of [
      [client, service],
      [service, client],
    ]) {
      this.sockets.add(from);
      from.on('data', (data) => (from === client || this.answers) && to.write(data));
      from.on('error', () => {});
      from.on('close', () => {
        this.sockets.delete(from);
        to.destroy();
      });
    }
  });

  constructor(private readonly to: number) {}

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

  async cut(): Promise<void> {
    this.server.close();
    for (const socket of this.sockets) socket.destroy();
    await once(this.server, 'close');
  }
}
