/*
 * Gives `Recorder` its plan for video; all control stays in the base class.
 */
import { Recorder } from './recorder';

/** Records a round video message from the front camera. */
export class VideoNoteRecorder extends Recorder {
  constructor() {
    // Bare values are wishes like `ideal` ones, so a camera that can't meet them still opens.
    super({
      devices: {
        video: { facingMode: 'user', width: { ideal: 480 }, height: { ideal: 480 }, aspectRatio: 1, frameRate: { ideal: 30 } },
        audio: { echoCancellation: true, noiseSuppression: true },
      },
      types: ['video/webm;codecs=vp8,opus', 'video/webm;codecs=vp9,opus', 'video/webm', 'video/mp4'],
      bits: { videoBitsPerSecond: 1_000_000 },
      slice: 500,
      type: 'video/webm',
    });
  }
}
