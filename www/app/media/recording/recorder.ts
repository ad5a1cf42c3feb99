import { wouldLose } from '#kit/loss';
import { pickMime, plainType } from './mime';
import { seekable } from './webm';

export interface Recorded {
  blob: Blob;
  /** Seconds since the recording began, pauses included. */
  duration: number;
}

interface Plan {
  /** The devices to open, or what comes from elsewhere. */
  devices: MediaStreamConstraints | MediaStream;
  /** The first type that the browser can record is taken, with these bit rates; its own choice when there is none. */
  types: readonly string[];
  bits: MediaRecorderOptions;
  /** How often the browser hands over what it has, in ms. */
  slice: number;
  /** The type, where the browser doesn't tell. */
  type: string;
}

/** Whoever gets a recording has so many ms to put it where it outlives the page. */
const HANDED_OVER = 1000;

/**
 * Records what the user's devices or others give, once: `start`, then `stop` or `cancel`. The devices are released at the end
 * of every path. Until then the browser asks before the page goes, since nobody can say the same again.
 */
export abstract class Recorder {
  stream: MediaStream | null = null;
  /** For pausing and going on. It ends by itself when the device is taken away. */
  rec: MediaRecorder | null = null;
  /** When the recording began. */
  t0 = 0;
  cancelled = false;
  private readonly chunks: Blob[] = [];
  private ended: Promise<unknown> | null = null;

  constructor(private readonly plan: Plan) {}

  /** Fails without a device or the permission, and when `cancel` was called while the user was being asked. */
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

  /** Ends the recording and gives it; null when there is none. */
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

  /** For what else is to be learned from the devices. */
  protected listen(_stream: MediaStream): void {}
}
