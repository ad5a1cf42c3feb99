/** Composes a tune: the chords repeat, and a short motif is played, answered, repeated and ended. */

const MAJOR = [0, 2, 4, 5, 7, 9, 11];
const MINOR = [0, 2, 3, 5, 7, 8, 10];

/** Random numbers from 0 to 1, always the same for the same text. */
export function chances(text) {
  let seed = [...text].reduce((sum, sign) => Math.imul(sum ^ sign.codePointAt(0), 16777619), 2166136261);
  return () => {
    seed = (seed + 0x6d2b79f5) | 0;
    let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}

/** Rhythms of motifs, in eighth notes. Each fills two bars of four or three beats. */
const IDEAS = {
  4: [
    [3, 1, 2, 2, 3, 1, 4],
    [2, 2, 2, 2, 1, 1, 6],
    [1, 1, 2, 4, 1, 1, 2, 4],
    [4, 2, 2, 3, 1, 4],
    [3, 3, 2, 3, 3, 2],
    [2, 1, 1, 4, 2, 1, 1, 4],
  ],
  3: [
    [4, 2, 2, 2, 2],
    [2, 2, 2, 6],
    [3, 1, 2, 4, 2],
  ],
};

/**
 * What each band plays. `chords` has the eighth notes on which a chord sounds, or its notes one by one. Drums have a digit for each
 * eighth note, which is the loudness.
 */
const BANDS = {
  evening: {
    chords: { by: 'keys', on: [0, 3], loud: 0.3, rich: true },
    bass: { on: [0, 3, 6], loud: 0.7 },
    tune: { by: 'kalimba', loud: 0.7 },
    drums: { kick: '8....6..', snare: '..5...5.', hat: '32323232' },
    swing: 0.16,
    dust: true,
  },
  yard: {
    chords: { by: 'guitar', broken: [0, 2, 1, 3, 2, 1, 3, 2], loud: 0.5 },
    bass: { on: [0, 4], loud: 0.5 },
    tune: { by: 'whistle', loud: 0.7 },
    drums: { shaker: '31323132' },
  },
  orbit: {
    chords: { by: 'pad', on: [0], loud: 0.75 },
    broken: { by: 'kalimba', broken: [0, 1, 2, 3, 2, 1, 2, 3], loud: 0.24, up: 12 },
    bass: { on: [0, 2, 3, 4, 6, 7], loud: 0.55 },
    tune: { by: 'keys', loud: 0.55 },
    drums: { kick: '7.7.7.7.', snare: '..4...4.', hat: '.4.4.4.4' },
  },
  waltz: {
    beats: 3,
    chords: { by: 'guitar', on: [2, 4], loud: 0.26 },
    bass: { on: [0], loud: 0.75 },
    tune: { by: 'accordion', loud: 0.85 },
  },
  cafe: {
    chords: { by: 'piano', on: [1, 4], loud: 0.2, rich: true },
    bass: { walks: true, loud: 0.65 },
    tune: { by: 'piano', loud: 0.5 },
    drums: { hat: '4.324.32', snare: '..1...1.' },
    swing: 0.3,
  },
  snow: {
    chords: { by: 'pad', on: [0], loud: 0.6 },
    broken: { by: 'piano', broken: [0, 2, 3, 2], every: 2, loud: 0.2 },
    tune: { by: 'piano', loud: 0.5, slow: true },
  },
};

/** The notes and beats of a tune with their times in seconds, and the length of the tune. */
export function compose({ title, band, key, minor, tempo, chords, bars }) {
  const chance = chances(title);
  const pick = (list) => list[Math.floor(chance() * list.length)];
  const { beats = 4, swing = 0, chords: main, broken, bass, tune, drums = {} } = BANDS[band];
  const steps = beats * 2;
  const half = 30 / tempo;
  const second = (step) => 0.05 + (step + (step % 2 ? swing : 0)) * half;
  const notes = [];
  const add = (by, step, long, pitch, loud) =>
    notes.push({
      by,
      at: Math.max(0, second(step) + (chance() - 0.5) * 0.012),
      long: long * half,
      pitch,
      loud: loud * (0.88 + chance() * 0.24),
    });

  const scale = minor ? MINOR : MAJOR;
  /** The pitch of a degree of the scale, which has seven to the octave. */
  const pitchOf = (degree) => key + 12 * Math.floor(degree / 7) + scale[((degree % 7) + 7) % 7];
  const round = chords.split(' ').map((name) => Number(name) - 1);
  const rootOf = (bar) => (bar === bars - 1 ? round[0] : round[bar % round.length]);

  /** The notes of a chord, as near as possible to those of the one before. */
  let hand = [0, 2, 4].map(pitchOf);
  const chordOf = (bar) => {
    const wanted = [0, 2, 4, ...(main.rich ? [6] : [])].map((third) => pitchOf(rootOf(bar) + third) % 12);
    const middle = key > 60 ? 58 : 61;
    hand = wanted.map((tone, i) => {
      const near = hand[i] ?? middle;
      const candidates = [48, 60, 72].map((octave) => octave + tone).filter((pitch) => pitch > middle - 9 && pitch < middle + 9);
      return candidates.sort((a, b) => Math.abs(a - near) - Math.abs(b - near))[0];
    });
    return [...hand].sort((a, b) => a - b);
  };

  for (let bar = 0; bar < bars; bar++) {
    const start = bar * steps;
    const last = bar === bars - 1;
    const chord = chordOf(bar);
    const root = 36 + (pitchOf(rootOf(bar)) % 12);

    for (const part of [main, broken]) {
      if (!part) continue;
      const { by, on = [], loud, broken: order = [], every = 1, up = 0 } = part;
      if (last) {
        for (const [i, pitch] of chord.entries()) add(by, start + i * 0.12, steps, pitch + up, loud);
        continue;
      }
      for (const [i, step] of on.entries()) for (const pitch of chord) add(by, start + step, (on[i + 1] ?? steps) - step, pitch + up, loud);
      for (let i = 0; order.length && i * every < steps; i++) {
        const place = order[i % order.length];
        add(by, start + i * every, every * 2, (chord[place] ?? chord[0] + 12) + up, loud * (i % 4 ? 0.8 : 1));
      }
    }

    if (last && bass) add('bass', start, steps, root, bass.loud);
    else if (bass?.walks) {
      const next = 36 + (pitchOf(rootOf(bar + 1)) % 12);
      const way = [root, root + (chord.some((pitch) => (pitch - root) % 12 === 3) ? 3 : 4), root + 7, next + (next > root + 7 ? -1 : 1)];
      for (const [i, pitch] of way.entries()) add('bass', start + i * 2, 1.8, pitch, bass.loud);
    } else
      for (const [i, step] of (bass?.on ?? []).entries())
        add(
          'bass',
          start + step,
          (bass.on[i + 1] ?? steps) - step,
          i && i === bass.on.length - 1 && chance() < 0.4 ? root + 7 : root,
          bass.loud,
        );

    // The drums leave out the first two bars and the last one.
    if (bar > (bars > 6 ? 1 : 0) && !last)
      for (const [by, line] of Object.entries(drums))
        for (let step = 0; step < steps; step++)
          if (Number(line[step])) add(by, start + step, 1, 0, Number(line[step]) / 9);
          else if (last && drums.kick) add('kick', start, 1, 0, 0.7);
  }

  // The melody moves by steps and rests on notes of the chord. The motif returns with another ending.
  const ideas = IDEAS[beats];
  const rhythm = tune.slow ? (beats === 4 ? [4, 4, 3, 1, 4] : ideas[1]) : pick(ideas);
  const answer = tune.slow ? [6, 2, 8] : pick(ideas);
  const turns = rhythm.map(() => pick([-1, 1, 1, -1, 2, -2, 0]));
  const from = bars > 6 ? 2 : 0;
  const low = 67 - key;
  let degree = Math.round((low / 12) * 7) + 2;
  const floor = degree - 4;
  const rest = (step) => {
    const root = rootOf(Math.floor(step / steps));
    const fits = (one) => [0, 2, 4].includes((((one - root) % 7) + 7) % 7);
    return [0, 1, -1, 2, -2].map((off) => degree + off).find(fits);
  };
  for (let bar = from; bar < bars - 1; bar += 2) {
    const turn = (bar - from) / 2;
    const home = degree;
    let step = bar * steps;
    for (const [i, long] of (turn % 2 ? answer : rhythm).entries()) {
      if (step >= (bars - 1) * steps) break;
      degree += turn % 2 ? pick([-1, 1, -1, 2]) : turns[i];
      if (degree < floor) degree += 3;
      if (degree > floor + 9) degree -= 3;
      if (step % (beats === 3 ? 6 : 4) === 0 || long > 2) degree = rest(step);
      // A short pause between the motifs.
      const ends = step + long === (bar + 2) * steps;
      add(tune.by, step, ends ? long * 0.7 : long * 0.95, pitchOf(degree), tune.loud * (step % steps ? 0.85 : 1));
      step += long;
    }
    if (turn % 2 === 0) degree = home + (turn ? 1 : 0);
  }
  const tonic = [-7, 0, 7, 14].map((octave) => octave + round[0]).sort((a, b) => Math.abs(a - degree) - Math.abs(b - degree))[0];
  add(tune.by, (bars - 1) * steps, steps * 0.9, pitchOf(tonic), tune.loud);

  return { notes, dust: BANDS[band].dust, seconds: second(bars * steps) + 1.2 };
}
