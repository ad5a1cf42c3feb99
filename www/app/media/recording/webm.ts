/*
 * Browsers write recordings as they come, without a length or an index (cues). So players show no duration and can't seek. `seekable` adds
 * both at the end. WebM is a tree of elements, each with an id, a size, and a value or more elements.
 */

const ID = {
  header: 0x1a45dfa3,
  segment: 0x18538067,
  info: 0x1549a966,
  tick: 0x2ad7b1,
  duration: 0x4489,
  tracks: 0x1654ae6b,
  track: 0xae,
  trackNumber: 0xd7,
  trackKind: 0x83,
  cluster: 0x1f43b675,
  clusterTime: 0xe7,
  group: 0xa0,
  block: 0xa1,
  simpleBlock: 0xa3,
  cues: 0x1c53bb6b,
  cue: 0xbb,
  cueTime: 0xb3,
  cuePlace: 0xb7,
  cueTrack: 0xf7,
  cueCluster: 0xf1,
} as const;

const VIDEO = 1;
const KEYFRAME = 0x80;
/** By default, a tick is a millisecond. In nanoseconds. */
const MILLISECOND = 1_000_000;
/** Players go on from the nearest cue. More of them would only make the file larger. */
const MARK_EVERY_MS = 2000;

interface Element {
  id: number;
  /** `at`: where the element begins. `start` and `end`: its content. */
  at: number;
  start: number;
  end: number;
}

const numberIn = (bytes: Uint8Array, from: number, to: number): number =>
  bytes.subarray(from, to).reduce((number, byte) => number * 256 + byte, 0);

/** The elements in a part of the file, in order. Those in `open` are followed by their children. */
function* elements(bytes: Uint8Array, from: number, to: number, open: readonly number[] = []): Generator<Element> {
  for (let at = from; at < to; ) {
    const idEnd = at + Math.clz32(bytes[at]) - 23;
    const length = Math.clz32(bytes[idEnd]) - 23;
    const start = idEnd + length;
    const id = numberIn(bytes, at, idEnd);
    // The highest bits of a size tell its length. They have to go first: a number holds only 53 bits exactly.
    const end = start + (bytes[idEnd] & (0xff >> length)) * 256 ** (length - 1) + numberIn(bytes, idEnd + 1, start);
    const opens = open.includes(id);
    if (length > 8 || (!opens && end > to)) throw new Error('The recording breaks off');
    yield { id, at, start, end };
    at = opens ? start : end;
  }
}

const bytesOf = (number: number): number[] => (number < 1 ? [] : [...bytesOf(Math.floor(number / 256)), number % 256]);
/** Always eight bytes, so that offsets are known before they are written. */
const fixed = (number: number): number[] => [...new Array<number>(8).fill(0), ...bytesOf(number)].slice(-8);
const opening = (id: number, size: number): number[] => [...bytesOf(id), 1, ...fixed(size).slice(1)];
const element = (id: number, content: number[]): number[] => [...opening(id, content.length), ...content];

/** A cue: a place from which a player can begin. */
interface Mark {
  ticks: number;
  track: number;
  cluster: number;
}

const marksElement = (marks: readonly Mark[], shift: number): number[] =>
  element(
    ID.cues,
    marks.flatMap(({ ticks, track, cluster }) => {
      const place = [...element(ID.cueTrack, fixed(track)), ...element(ID.cueCluster, fixed(cluster + shift))];
      return element(ID.cue, [...element(ID.cueTime, fixed(ticks)), ...element(ID.cuePlace, place)]);
    }),
  );

function durationElement(ticks: number): number[] {
  const value = new DataView(new ArrayBuffer(8));
  value.setFloat64(0, ticks);
  return element(ID.duration, [...new Uint8Array(value.buffer)]);
}

/** Finds the length of a recording and its cues. */
function measure(bytes: Uint8Array) {
  const parts = new Map<number, Element>();
  const marks: Mark[] = [];
  const last = new Map<number, { ticks: number; step: number }>();
  let tick = MILLISECOND;
  let [track, video, cluster, clusterTicks] = [0, 0, 0, 0];
  const open = [ID.segment, ID.info, ID.tracks, ID.track, ID.cluster, ID.group];
  for (const one of elements(bytes, 0, bytes.length, open)) {
    const { id, at, start, end } = one;
    if (!parts.has(id)) parts.set(id, one);
    if (id === ID.tick) tick = numberIn(bytes, start, end);
    else if (id === ID.trackNumber) track = numberIn(bytes, start, end);
    else if (id === ID.trackKind && numberIn(bytes, start, end) === VIDEO) video = track;
    else if (id === ID.cluster) cluster = at;
    else if (id === ID.clusterTime) clusterTicks = numberIn(bytes, start, end);
    else if (id === ID.simpleBlock || id === ID.block) {
      // A block begins with the track's number, the time since the cluster's, and flags.
      const from = bytes[start] & 0x7f;
      const ticks = clusterTicks + (((bytes[start + 1] << 24) | (bytes[start + 2] << 16)) >> 16);
      const before = last.get(from);
      last.set(from, { ticks, step: before ? ticks - before.ticks : 0 });
      // Audio can start at any block, but not every browser marks its blocks as key frames.
      const begins = !video || (from === video && (id === ID.block || bytes[start + 3] & KEYFRAME));
      const passed = ((ticks - (marks.at(-1)?.ticks ?? Number.NEGATIVE_INFINITY)) * tick) / MILLISECOND;
      if (begins && passed >= MARK_EVERY_MS) marks.push({ ticks, track: from, cluster });
    }
  }
  const duration = Math.max(...[...last.values()].map(({ ticks, step }) => ticks + step));
  return { parts, marks, duration };
}

/** Adds a length and cues to a WebM recording. Other formats and damaged files stay as they are. */
export async function seekable(recording: Blob): Promise<Blob> {
  if (!recording.type.endsWith('/webm') || !recording.size) return recording;
  try {
    const bytes = new Uint8Array(await recording.arrayBuffer());
    const { parts, marks, duration } = measure(bytes);
    const [segment, info, tracks, first] = [ID.segment, ID.info, ID.tracks, ID.cluster].map((id) => parts.get(id)!);
    const known = [...elements(bytes, info.start, info.end)].filter(({ id }) => id !== ID.duration);
    const about = element(ID.info, [...known.flatMap(({ at, end }) => [...bytes.subarray(at, end)]), ...durationElement(duration)]);
    const before = [...about, ...bytes.subarray(tracks.at, tracks.end)];
    // Offsets count from the start of the segment's content.
    const shift = before.length + marksElement(marks, 0).length - first.at;
    const content = [...before, ...marksElement(marks, shift)];
    const start = [...bytes.subarray(0, segment.at), ...opening(ID.segment, content.length + bytes.length - first.at), ...content];
    return new Blob([new Uint8Array(start), recording.slice(first.at)], { type: recording.type });
  } catch (error) {
    console.warn('This recording stays without its length:', error);
    return recording;
  }
}
