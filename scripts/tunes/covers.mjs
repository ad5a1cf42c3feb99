/*
 * Builds a square SVG picture as one string. drawCover looks up a scene by its name and hands it
 * the colours and a source of numbers made from the title. A scene joins pieces of markup, and as
 * SVG paints in the order of the text, later pieces cover earlier ones. The scenes that use chance
 * take its numbers in the order in which the template is evaluated, so an added or moved call
 * changes what is drawn after it.
 */
import { chances } from './compose.mjs';

/** Draws the covers: some scenes, in the colours of the track, in a box of 100 × 100. */

const around = (n, draw) => Array.from({ length: n }, (_, i) => draw(i)).join('');
/**
 * The gradient runs from top to bottom and fills the whole box. The path finds it by the id, so a
 * drawing needs just one sky, placed before everything else.
 */
const sky = (from, to) =>
  `<linearGradient id="sky" x2="0" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient><path fill="url(#sky)" d="M0 0h100v100H0z"/>`;
const disc = (x, y, r, fill, more = '') => `<circle cx="${x}" cy="${y}" r="${r}" fill="${fill}" ${more}/>`;
const line = (d, colour, width, more = '') =>
  `<path d="${d}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" ${more}/>`;

/** A hilly line from side to side, filled below. */
function land(chance, top, height, colour, more = '') {
  // Two waves of different length keep the line from looking regular: the long one repeats after
  // about 70 to 126 units, the short one after about 33 to 48.
  const [a, b, shift] = [0.05 + chance() * 0.04, 0.13 + chance() * 0.06, chance() * 6];
  // The weights 0.6 and 0.4 add up to 1, so the line stays within height of top. A smaller result
  // lies higher, as y grows downwards.
  const at = (x) => top + height * (0.6 * Math.sin(x * a + shift) + 0.4 * Math.sin(x * b + shift * 2));
  // 51 points at steps of 2 reach from x = 0 to exactly 100; fewer would leave a gap at the right
  // edge.
  return `<path fill="${colour}" d="M0 100${around(51, (i) => `L${i * 2} ${at(i * 2).toFixed(1)}`)}V100z" ${more}/>`;
}

/**
 * Scenes read the colours by position, up to c[3], so a track needs four. The first two mostly
 * make the sky, the others the shapes.
 */
const SCENES = {
  // Four ridges, from back to front, start at 52, 64, 76 and 88 and grow more solid, with an
  // opacity from 0.3 to 0.96.
  hills: (c, chance) =>
    sky(c[0], c[1]) + disc(66, 34, 13, c[2]) + around(4, (i) => land(chance, 52 + i * 12, 6, c[3], `fill-opacity="${0.3 + i * 0.22}"`)),

  // The water begins near the middle of the sun and covers its lower half. The nine strokes of its
  // reflection shrink from 28 to 8.8 units but stay centred on x = 50, as the start moves by half
  // of what the width loses.
  sea: (c, chance) =>
    sky(c[0], c[1]) +
    disc(50, 50, 20, c[2]) +
    around(5, (i) => land(chance, 56 + i * 9, 1.8, c[3], `fill-opacity="${0.35 + i * 0.12}"`)) +
    around(9, (i) => line(`M${50 - 14 + i * 1.2} ${60 + i * 4.2}h${28 - i * 2.4}`, c[2], 0.9, 'stroke-opacity=".7"')),

  // Two rows of ten houses, the back one paler and higher. Lights are drawn by chance for both
  // rows but shown only in front, so the back row uses up numbers too.
  city: (c, chance) =>
    sky(c[0], c[1]) +
    disc(24, 22, 8, c[2]) +
    around(2, (row) =>
      around(10, (i) => {
        const [x, top] = [i * 10.4 - 2, 38 + row * 18 + chance() * 22];
        // 24 possible windows in 3 columns and 8 rows: n = 7 falls in column 1, row 2. On low
        // houses the last rows end below the box and aren't seen.
        const lights = around(24, (n) =>
          chance() < 0.45 ? `<path fill="${c[2]}" d="M${x + 1.6 + (n % 3) * 2.6} ${top + 3 + Math.floor(n / 3) * 5}h1.5v2.4h-1.5z"/>` : '',
        );
        return `<path fill="${c[3]}" fill-opacity="${row ? 1 : 0.55}" d="M${x} 100V${top}h9.4v${100 - top}z"/>${row ? lights : ''}`;
      }),
    ),

  // Sleepers grow by constant factors to give depth: the first is 4.8 wide at y = 51.5, the ninth
  // about 79 wide near y = 92.7. The rails come last to lie on top.
  rails: (c) =>
    sky(c[0], c[1]) +
    disc(50, 42, 15, c[2]) +
    `<path fill="${c[3]}" d="M0 48h100v52H0z"/>` +
    around(9, (i) =>
      line(`M${50 - 2.4 * 1.42 ** i} ${50 + 1.5 * 1.52 ** i}h${4.8 * 1.42 ** i}`, c[1], 0.35 * 1.36 ** i, 'stroke-opacity=".7"'),
    ) +
    line('M49 48L12 100M51 48L88 100', c[2], 1.6),

  // The ring is painted over the whole planet, then the upper half of the planet once more. This
  // hides the far side of the ring, so the last path in the group must stay behind the ellipse in
  // the text.
  orbit: (c, chance) =>
    sky(c[0], c[1]) +
    around(40, () => disc((chance() * 100).toFixed(1), (chance() * 100).toFixed(1), 0.3 + chance() * 0.5, '#fff', 'opacity=".8"')) +
    `<g transform="rotate(-24 50 50)">${disc(50, 50, 21, c[2])}${disc(44, 45, 21, c[1], 'opacity=".25"')}<ellipse cx="50" cy="50" rx="38" ry="9" fill="none" stroke="${c[3]}" stroke-width="3"/><path fill="${c[2]}" d="M29 50a21 21 0 0 1 42 0z"/></g>` +
    disc(82, 24, 4, c[3]),

  plane: (c) =>
    sky(c[0], c[1]) +
    around(
      3,
      (i) =>
        `<g fill="#fff" fill-opacity=".35" transform="translate(${[6, 58, 22][i]} ${[20, 62, 80][i]})"><path d="M0 8a6 6 0 0 1 6-6 8 8 0 0 1 15 0 6 6 0 0 1 3 6z"/></g>`,
    ) +
    line('M8 84C30 88 20 58 34 60s2 20 14 8', c[3], 1.2, 'stroke-dasharray="2 3.4"') +
    `<path fill="#fff" d="M86 20 46 50l12 6z"/><path fill="${c[2]}" d="M86 20 58 56l16 8z"/><path fill="${c[3]}" d="M58 56l1 14 6-10z"/>`,

  rain: (c, chance) =>
    sky(c[0], c[1]) +
    around(46, () => {
      // Drops may start above the box or right of it, so that the slanted rain also fills the
      // edges.
      const [x, y] = [chance() * 110, chance() * 84 - 6];
      return line(`M${x.toFixed(1)} ${y.toFixed(1)}l-2 7`, '#fff', 0.6, 'opacity=".5"');
    }) +
    `<path fill="${c[2]}" d="M22 54a28 28 0 0 1 56 0q-4.7-5-9.3 0-4.7-5-9.4 0-4.6-5-9.3 0-4.7-5-9.3 0-4.7-5-9.4 0-4.6-5-9.3 0z"/>` +
    line('M50 26v-3M50 52v25a5 5 0 0 1-10 0', c[3], 2.2),

  window: (c) =>
    `<path fill="${c[0]}" d="M0 0h100v100H0z"/><path fill="${c[3]}" d="M24 16h52v60H24z"/>` +
    `<path fill="${c[1]}" d="M27 19h46v54H27z"/>${disc(60, 34, 7, c[2])}<path fill="${c[0]}" fill-opacity=".5" d="M27 60q12-10 24-2t22-4v19H27z"/>` +
    line('M50 19v54M27 44h46', c[3], 2.6) +
    `<path fill="${c[3]}" d="M18 76h64v5H18z"/><path fill="${c[2]}" d="M33 64h12l-2 12h-8z"/>` +
    line('M39 64c0-8-7-8-8-13M39 64c0-9 6-8 8-15M39 64V50', '#4fae6a', 2),

  blocks: (c, chance) =>
    around(16, (i) => {
      const [x, y] = [(i % 4) * 25, Math.floor(i / 4) * 25];
      // The ground comes from the first two colours and the shape from the last two, so the two
      // never share an entry.
      const [ground, shape] = [c[Math.floor(chance() * 2)], c[2 + Math.floor(chance() * 2)]];
      const drawn = [`M0 0h25A25 25 0 0 1 0 25z`, `M25 25H0A25 25 0 0 1 25 0z`, `M0 12.5a12.5 12.5 0 0 1 25 0z`, `M0 0l25 25H0z`][
        Math.floor(chance() * 4)
      ];
      // The ground is 0.2 larger than its cell, which covers the thin seams that could show
      // between neighbours.
      return `<g transform="translate(${x} ${y})"><path fill="${ground}" d="M0 0h25.2v25.2H0z"/><path fill="${shape}" d="${drawn}"/></g>`;
    }),

  // Nine petals at steps of 40 degrees close the circle. As nine is odd, the first and the last,
  // which are neighbours, both get c[3].
  flower: (c) =>
    sky(c[0], c[1]) +
    line('M50 52C48 74 54 84 50 104', '#3f9460', 3) +
    `<path fill="#3f9460" d="M51 80c8-12 20-10 24-8-4 8-14 14-24 8z"/>` +
    around(9, (i) => `<ellipse cx="50" cy="24" rx="7.5" ry="15" fill="${i % 2 ? c[2] : c[3]}" transform="rotate(${i * 40} 50 42)"/>`) +
    disc(50, 42, 8, c[1]),

  cat: (c) =>
    sky(c[0], c[1]) +
    disc(70, 28, 14, c[2]) +
    `<path fill="${c[3]}" d="M0 78h100v22H0zM34 78c-4-18 2-26 6-30l-3-13 8 6h8l8-6-2 14c10 8 9 22 7 29z"/>` +
    line('M66 76c14 2 18-8 12-16', c[3], 4) +
    disc(45, 47, 1.4, c[2]) +
    disc(53.5, 47, 1.4, c[2]),

  // The rings shrink from radius 62 to 17, so each smaller one is painted on top of the larger.
  suitcase: (c) =>
    sky(c[0], c[1]) +
    around(6, (i) => disc(50, 54, 62 - i * 9, i % 2 ? c[1] : c[0], 'fill-opacity=".35"')) +
    line('M40 36v-8h20v8', c[3], 3.4) +
    `<rect x="22" y="36" width="56" height="40" rx="6" fill="${c[2]}"/><path fill="${c[3]}" d="M32 36h5v40h-5zM63 36h5v40h-5z"/>` +
    `${disc(50, 56, 7, c[0])}<path fill="#fff" d="M46 60l8-3.5-3.5-4z"/>`,
};

/**
 * The scene must be a key of SCENES; for another name the call throws.
 */
export function drawCover({ title, cover: { scene, colours } }) {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100" width="512" height="512">${SCENES[scene](colours, chances(title))}</svg>`;
}
