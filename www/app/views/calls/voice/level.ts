import { loudnessOf } from '#media/recording/voice';
import { soundGraph } from './sounds';

/** Listens to a track, as long as somebody asks. Tells how loud it is right now, from 0 to 1. */
export function levelOf(track: MediaStreamTrack, samples = 256): () => number {
  const graph = soundGraph();
  const analyser = new AnalyserNode(graph, { fftSize: samples });
  const source = new MediaStreamAudioSourceNode(graph, { mediaStream: new MediaStream([track]) });
  // Browsers may collect a source to which nothing refers, which then falls silent.
  const held = { source, analyser };
  source.connect(analyser);
  return () => loudnessOf(held.analyser);
}
