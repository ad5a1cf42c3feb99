import { wouldLose } from '#kit/loss';
import { pickMime, plainType } from './mime';
import { seekable } from './webm';

export interface Recorded {
  blob: Blob;
  /** In seconds, pauses included. */
  duration: number;
}

interface Plan {
  /** The devices to open, or a stream that exists already. */
  devices: MediaStreamConstraints | MediaStream;
  /** Types in order of preference, and the bit rates. If the browser can record none of them, it chooses. */
  types: readonly string[];
  bits: MediaRecorderOptions;
  /** How often the browser passes on recorded data, in ms. */
  slice: number;
  /** The type when the browser doesn't name it. */
  type: string;
}

/** How long a finished recording counts as unsaved, in ms, while its receiver stores it. */
const HANDED_OVER = 1000;

/**
 * Records a stream once: `start`, then `stop` or `cancel`. The devices are always released. Until then, the browser asks before the page
 * closes.
 */
export abstract class Recorder {
  stream: MediaStream | null = null;
  /** The browser ends it when the device is removed. */
  rec: MediaRecorder | null = null;
  /** When the recording began. */
  t0 = 0;
  cancelled = false;
  private readonly chunks: Blob[] = [];
  private ended: Promise<unknown> | null = null;

  constructor(private readonly plan: Plan) {}

  /** Fails without a device or permission, and when `cancel` was called while the browser asked for it. */
  async start(): Promise<void> {
    const { devices, types, bits, slice } = this.plan;
    this.stream = devices instanceof MediaStream ? devices : await navigator.mediaDevices.getUserMedia(devices);
    try {
      if (this.cancelled) throw new DOMException('The recording was cancelled', 'AbortError');
      const mimeType = pickMime(types);
      const rec = new MediaRecorder(this.stream, mimeType ? { mimeType, ...bits } : undefined);
      rec.ondataavailable = ({ data }) => data.size && this.chunks.push(data);
      this.ended = new Promise((resolve) => {
        rec.onstop = resolve;
      });
      this.rec = rec;
      this.listen(this.stream);
      this.t0 = Date.now();
      rec.start(slice);
      wouldLose(this, true);
    } catch (error) {
      this.cleanup();
      throw error;
    }
  }

  /** Ends the recording. Returns null when there is none. */
  async stop(): Promise<Recorded | null> {
    const { rec, ended } = this;
    this.ended = null;
    if (!rec || !ended) {
      this.cleanup();
      return null;
    }
    const duration = (Date.now() - this.t0) / 1000;
    if (rec.state !== 'inactive') rec.stop();
    await ended;
    this.cleanup();
    const type = plainType(rec.mimeType) || this.plan.type;
    const blob = await seekable(new Blob(this.chunks, { type }));
    setTimeout(() => wouldLose(this, false), HANDED_OVER);
    return { blob, duration };
  }

  cancel(): void {
    this.cancelled = true;
    this.ended = null;
    if (this.rec && this.rec.state !== 'inactive') this.rec.stop();
    this.cleanup();
    wouldLose(this, false);
  }

  cleanup(): void {
    for (const track of this.stream?.getTracks() ?? []) track.stop();
  }

  /** For subclasses that measure the stream. */
  protected listen(_stream: MediaStream): void {}
}
