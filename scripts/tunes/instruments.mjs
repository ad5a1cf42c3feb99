/** Instruments. Each function adds one note to the mix. */

const hertz = (pitch) => 440 * 2 ** ((pitch - 69) / 12);

/** A loudness that rises, holds and fades. */
function shape(context, out, { at, loud, attack, hold = 0, fade }) {
  const gain = context.createGain();
  gain.gain.setValueAtTime(0, at);
  // Times are absolute seconds of the context. The ramp starts from the value set just before, so
  // that event must come first.
  gain.gain.linearRampToValueAtTime(loud, at + attack);
  gain.gain.setValueAtTime(loud, at + attack + hold);
  // The fade nears zero without reaching it: with a time constant of a quarter of fade, about 2%
  // is left after fade seconds. The source has to be stopped separately.
  gain.gain.setTargetAtTime(0, at + attack + hold, fade / 4);
  // The target may be a node or a parameter of one. For a parameter such as frequency or detune,
  // loud is no loudness but the size of the swing, in hertz or cents.
  gain.connect(out);
  return gain;
}

/**
 * Returns the oscillator so that callers can modulate its frequency or detune.
 */
function tone(context, out, { type = 'sine', frequency, at, until, detune = 0 }) {
  const wave = context.createOscillator();
  wave.type = type;
  wave.frequency.value = frequency;
  wave.detune.value = detune;
  wave.connect(out);
  wave.start(at);
  wave.stop(until);
  return wave;
}

/**
 * Returns the entrance of the filter, so calls nest from the end of the chain: the source goes
 * into the shape, the shape into the filter, the filter into out.
 */
function soft(context, out, frequency, type = 'lowpass') {
  const filter = context.createBiquadFilter();
  filter.type = type;
  filter.frequency.value = frequency;
  filter.Q.value = 0.4;
  filter.connect(out);
  return filter;
}

function burst(context, out, at, seconds) {
  const source = context.createBufferSource();
  source.buffer = context.hiss;
  source.connect(out);
  // The start within the noise depends on the time, so that hits differ: at = 0.5 starts at 0.05
  // s. It stays below 0.9 s, which leaves enough of the two seconds that play puts into
  // context.hiss, even for the longest burst of 0.4 s.
  source.start(at, (at * 7.3) % 0.9, seconds);
}

/** A plucked string (Karplus-Strong): noise runs through a loop that smooths it. */
function string(context, pitch, seconds) {
  const rate = context.sampleRate;
  // The length of one wave in samples. The averaging in the loop delays by another half sample,
  // which is taken off here to keep the string in tune: 440 Hz at a rate of 48000 gives 109.09 -
  // 0.5 = 108.59.
  const turn = rate / hertz(pitch) - 0.5;
  const [whole, part] = [Math.floor(turn), turn % 1];
  const buffer = context.createBuffer(1, Math.ceil(rate * seconds), rate);
  const data = buffer.getChannelData(0);
  let last = 0;
  // The loop below looks back by up to whole + 2 samples, so exactly that many are filled with
  // smoothed noise first.
  for (let i = 0; i <= whole + 1; i++) data[i] = last = 0.55 * last + 0.45 * (context.chance() * 2 - 1);
  for (let i = whole + 2; i < data.length; i++) {
    const [a, b, c] = [data[i - whole], data[i - whole - 1], data[i - whole - 2]];
    // The mean of two neighbours dulls the sound with each turn, and 0.4975 instead of 0.5 takes
    // another 0.5%. High strings turn more often and so fade sooner. The fraction part blends two
    // such means, for pitches that lie between whole lengths.
    data[i] = 0.4975 * ((1 - part) * (a + b) + part * (b + c));
  }
  return buffer;
}

/**
 * The keys are the names that notes carry in by. Times and lengths are in seconds, and pitch 69 is
 * 440 Hz. The context must already have chance and hiss.
 */
export const instruments = {
  /** An electric piano: a bell-like attack over a warm tone. */
  keys(context, out, { at, long, pitch, loud }) {
    const until = at + long + 1.6;
    const body = shape(context, soft(context, out, 2600), { at, loud: loud * 0.5, attack: 0.006, fade: 1.1 + long });
    const frequency = hertz(pitch);
    const carrier = tone(context, body, { frequency, at, until });
    // Both waves bend the frequency of the carrier instead of being heard themselves. The one at
    // ratio 7 is gone after a moment and makes the bell in the attack.
    for (const [ratio, depth, fade] of [
      [1, 0.9, 0.9],
      [7, 0.35, 0.12],
    ]) {
      // The swing is in hertz and grows with loud, so harder notes sound brighter: 440 Hz at loud
      // 0.5 and depth 0.9 gives 396 Hz.
      const amount = shape(context, carrier.frequency, { at, loud: frequency * depth * (0.5 + loud), attack: 0.002, fade });
      tone(context, amount, { frequency: frequency * ratio, at, until });
    }
  },

  piano(context, out, { at, long, pitch, loud }) {
    const frequency = hertz(pitch);
    for (let n = 1; n <= 7; n++) {
      // Like those of a stiff string, the partials lie a little above the whole multiples: the
      // seventh is about 1% sharp.
      const partial = frequency * n * Math.sqrt(1 + 0.0004 * n * n);
      // Higher partials and higher notes die sooner. At 260 Hz with long = 0.4 the first fades in
      // 3 s, the seventh in about 0.8 s.
      const fade = (2.6 + long) / n ** 0.7 / (frequency / 260) ** 0.4;
      const body = shape(context, out, { at, loud: (loud * 0.42) / n ** 1.7, attack: 0.004, fade });
      tone(context, body, { frequency: partial, at, until: at + fade * 1.6, detune: (n % 3) - 1 });
    }
  },

  guitar(context, out, { at, pitch, loud }) {
    const source = context.createBufferSource();
    // The note lasts as long as its buffer of 2.4 s whatever its written length, so nothing has to
    // stop it.
    source.buffer = string(context, pitch, 2.4);
    source.connect(shape(context, soft(context, out, 3800), { at, loud: loud * 1.1, attack: 0.001, hold: 0.5, fade: 2 }));
    source.start(at);
  },

  /** Thin metal tongues, plucked with a thumb. */
  kalimba(context, out, { at, pitch, loud }) {
    // The ratio 5.4 is no whole number, which gives a short metallic click at the start.
    for (const [ratio, share, fade] of [
      [1, 0.55, 1.3],
      [2, 0.1, 0.5],
      [5.4, 0.07, 0.09],
    ])
      tone(context, shape(context, out, { at, loud: loud * share, attack: 0.003, fade }), {
        frequency: hertz(pitch) * ratio,
        at,
        until: at + fade * 1.6,
      });
  },

  /** A whistle with some breath, and vibrato on long notes. */
  whistle(context, out, { at, long, pitch, loud }) {
    const until = at + long + 0.4;
    // The hold leaves out the end of a note and is kept from going below 0, since a negative one
    // would start the fade before the attack is over.
    const body = shape(context, soft(context, out, 3200), {
      at,
      loud: loud * 0.34,
      attack: 0.05,
      hold: Math.max(0, long - 0.1),
      fade: 0.3,
    });
    const wave = tone(context, body, { type: 'triangle', frequency: hertz(pitch), at, until });
    // Sways the pitch by up to 14 cents, 5.2 times a second. It grows between 0.2 s and 0.5 s into
    // the note, so short notes stay almost straight.
    const trembling = shape(context, wave.detune, { at: at + 0.2, loud: 14, attack: 0.3, hold: long, fade: 0.3 });
    tone(context, trembling, { frequency: 5.2, at, until });
  },

  accordion(context, out, { at, long, pitch, loud }) {
    const body = shape(context, soft(context, out, 2200), {
      at,
      loud: loud * 0.13,
      attack: 0.04,
      hold: Math.max(0, long - 0.08),
      fade: 0.2,
    });
    // Three reeds a few cents apart beat against each other, at 440 Hz about twice a second.
    for (const detune of [-7, 0, 8]) tone(context, body, { type: 'sawtooth', frequency: hertz(pitch), at, until: at + long + 0.4, detune });
  },

  pad(context, out, { at, long, pitch, loud }) {
    // Attack and hold together take at most five sixths of the note, so the fade begins before its
    // end: long = 1 rises for 0.5 s and holds for 0.33 s.
    const body = shape(context, soft(context, out, 1000), {
      at,
      loud: loud * 0.14,
      attack: Math.min(0.7, long / 2),
      hold: long / 3,
      fade: 1.6,
    });
    for (const detune of [-9, 4, 11]) tone(context, body, { type: 'sawtooth', frequency: hertz(pitch), at, until: at + long + 2, detune });
  },

  bass(context, out, { at, long, pitch, loud }) {
    const body = shape(context, soft(context, out, 700), { at, loud: loud * 0.24, attack: 0.012, hold: long * 0.5, fade: 0.35 });
    tone(context, body, { type: 'triangle', frequency: hertz(pitch), at, until: at + long + 0.6 });
    tone(context, body, { frequency: hertz(pitch), at, until: at + long + 0.6 });
  },

  kick(context, out, { at, loud }) {
    const wave = tone(context, shape(context, out, { at, loud: loud * 0.6, attack: 0.002, fade: 0.3 }), {
      frequency: 48,
      at,
      until: at + 0.6,
    });
    // The drop from 130 to 48 Hz makes the thump. An exponential ramp needs this earlier event as
    // its start and can't begin or end at 0.
    wave.frequency.setValueAtTime(130, at);
    wave.frequency.exponentialRampToValueAtTime(48, at + 0.07);
  },

  snare(context, out, { at, loud }) {
    // Noise gives the rattle, the tone below the body of the drum.
    burst(context, shape(context, soft(context, out, 1900, 'bandpass'), { at, loud: loud * 1.3, attack: 0.002, fade: 0.16 }), at, 0.4);
    tone(context, shape(context, out, { at, loud: loud * 0.16, attack: 0.002, fade: 0.09 }), { frequency: 190, at, until: at + 0.3 });
  },

  hat(context, out, { at, loud }) {
    burst(context, shape(context, soft(context, out, 7500, 'highpass'), { at, loud: loud * 0.42, attack: 0.001, fade: 0.06 }), at, 0.2);
  },

  shaker(context, out, { at, loud }) {
    // The slower attack of 0.03 s turns the same noise into a swish instead of a hit.
    burst(context, shape(context, soft(context, out, 5200, 'bandpass'), { at, loud: loud * 0.5, attack: 0.03, fade: 0.08 }), at, 0.25);
  },
};
