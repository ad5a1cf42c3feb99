import { loudnessOf } from '#media/recording/voice';
import { soundGraph } from './sounds';

/** Returns a function that measures the current volume of a track, from 0 to 1. */
export function levelOf(track: MediaStreamTrack, samples = 256): () => number {
  const graph = soundGraph();
  const analyser = new AnalyserNode(graph, { fftSize: samples });
  const source = new MediaStreamAudioSourceNode(graph, { mediaStream: new MediaStream([track]) });
  // Without this reference, browsers may collect the source node as garbage, and the volume would drop to 0.
  const held = { source, analyser };
  source.connect(analyser);
  return () => loudnessOf(held.analyser);
}
