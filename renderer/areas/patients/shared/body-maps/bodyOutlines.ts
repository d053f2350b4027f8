/*
 * Turns the measurements of a figure into rounded SVG paths, one for each region, plus thin detail
 * lines. `bodyOutlines` keeps the result for each figure and view, and `draw` does the work. It
 * first lays long contours down the body, then cuts pieces from them by spot name and joins these
 * into regions, so neighbours share the same edge. Strokes are laid out for one half around x = 0;
 * `whole` mirrors them for regions on the centre line, and `pathOf` places or flips the limbs. y
 * grows downwards, as in SVG.
 */
import { CENTRE, FIGURE_DIMENSIONS, figureLevels, sideSign } from '../../services/bodyFigureGeometry';
import type { BodyFigureName, BodyView } from '../../services/bodyRegions';
import { backwards, bar, bow, contour, mirrorOf, pathOf, type Spot, type Stroke } from './outlinePath';

export interface BodyOutlines {
  /** The drawn outline of each region: its shape in the geometry, rounded to a body. */
  regions: Map<string, string>;
  /** Thin lines that tell front from back; they take no clicks. */
  details: string[];
}

/** Everything is drawn for the right half of the picture, x counted from the centre line. */
function draw(figure: BodyFigureName, view: BodyView): BodyOutlines {
  const d = FIGURE_DIMENSIONS[figure];
  const at = figureLevels(figure);
  // `A(y)` is used as the inner edge of the arm at height y; adding a width from `armW` gives the
  // outer edge.
  const { shoulder: S, hip: H, elbow, wrist, knee, ankle, sole, armEdge: A } = at;
  const [upper, lower, thigh, leg] = [d.upperArmH, d.forearmH, d.thighH, d.legH];
  const [wU, wF, wH] = d.armW;
  const isFront = view === 'front';
  const isAdult = figure === 'adult';

  // One line from the head down the outside of the arm. Neck, trunk, upper arm and forearm take
  // their pieces between `skull`, `base`, `seam`, `elbow` and `wrist`. The order of the keys is
  // the order of the line, and a spot's direction comes from its two neighbours, so moving or
  // inserting one also bends the curves beside it.
  const shoulderLine = contour({
    skull: [d.neckW - 0.4, at.neckTop - 4],
    neck: [d.neckW + 0.2, at.neckTop + 0.3 * d.neckH],
    base: [d.neckW + 3.4, S - 4.5],
    trapezius: [d.shoulderW * 0.6, S - 1],
    seam: [d.shoulderW - 2, S + 2],
    deltoid: [A(S) + 0.6 * wU, S + 5.4],
    deltoidRound: [A(S) + 0.9 * wU, S + 11.5],
    deltoidSide: [A(S) + wU + 0.6, S + 0.34 * upper],
    upperArm: [A(S + 0.62 * upper) + 0.86 * wU, S + 0.62 * upper],
    elbow: [A(elbow) + wF, elbow],
    forearm: [A(elbow + 0.2 * lower) + wF + 0.4, elbow + 0.2 * lower],
    lowForearm: [A(elbow + 0.7 * lower) + wH + 0.4, elbow + 0.7 * lower],
    wrist: [A(wrist) + wH - 0.6, wrist],
  });
  // `armpit` must equal the spot of that name in `flank`: the seam ends here and the trunk goes on
  // there. Were they apart, `pathOf` would bridge the gap with a straight line.
  const innerArm = contour({
    armpit: [A(at.armpit) - 2, at.armpit + 1],
    upperArm: [A(S + 0.62 * upper) - 0.6, S + 0.62 * upper],
    elbow: [A(elbow), elbow],
    forearm: [A(elbow + 0.25 * lower) - 0.6, elbow + 0.25 * lower],
    lowForearm: [A(elbow + 0.7 * lower) + 0.6, elbow + 0.7 * lower],
    wrist: [A(wrist) + 0.6, wrist],
  });
  // The trunk takes this line down to `hip` in front but only to `buttockTop` behind; thigh and
  // leg continue from `hip` and `knee`.
  const flank = contour({
    armpit: [A(at.armpit) - 2, at.armpit + 1],
    ribs: [d.armpitW + 1.4, S + 0.34 * d.trunkH],
    waist: [d.waistW + 0.4, at.waist - 2],
    buttockTop: [at.buttockEdge + 0.4, at.buttockTop],
    hip: [d.hipW, H],
    trochanter: [d.hipW + 0.6, H + 0.12 * thigh],
    thigh: [d.hipW - 1.4, H + 0.4 * thigh],
    lowThigh: [d.kneeX + d.kneeHalf + 0.8, H + 0.82 * thigh],
    knee: [d.kneeX + d.kneeHalf - 0.6, knee],
    calf: [d.kneeX + d.kneeHalf - 0.2, knee + 0.27 * leg],
    shin: [d.ankleX + d.ankleHalf + 0.8, knee + 0.72 * leg],
    ankle: [d.ankleX + d.ankleHalf - 0.4, ankle],
  });
  // `crotch` is also where `groin` ends, so both have to move together.
  const innerLeg = contour({
    crotch: [1, H + 4],
    thigh: [2.2, H + 0.35 * thigh],
    lowThigh: [d.kneeX - d.kneeHalf - 1, H + 0.82 * thigh],
    knee: [d.kneeX - d.kneeHalf + 0.4, knee],
    calf: [d.kneeX - d.kneeHalf - 0.8, knee + 0.3 * leg],
    shin: [d.ankleX - d.ankleHalf - 0.8, knee + 0.74 * leg],
    ankle: [d.ankleX - d.ankleHalf + 0.4, ankle],
  });

  // Asking a contour for a piece from a spot to itself gives no curves, just its start; this reads
  // the spot's coordinates without repeating them.
  const seam = bow(
    shoulderLine('seam', 'seam').start,
    [d.shoulderW - 3.5, S + 10],
    [d.shoulderW - 0.5, at.armpit - 5],
    innerArm('armpit', 'armpit').start,
  );
  const neckline = bow(shoulderLine('base', 'base').start, [8, S + 0.5], [4, S + 2], [0, S + 2]);
  // The line stops at x = 1, not on the centre, so the trunk's mirrored halves are joined by a
  // short straight line two units long.
  const groin = bow(flank('hip', 'hip').start, [d.hipW * 0.66, H], [d.hipW * 0.3, H + 3], [1, H + 4]);
  const buttockTop = bow(
    flank('buttockTop', 'buttockTop').start,
    [d.hipW * 0.6, at.buttockTop - 3],
    [d.hipW * 0.2, at.buttockTop - 2],
    [0, at.buttockTop + 4],
  );

  // Where the hand begins, in parts of its width and length; it follows the slope of the arm.
  const onHand = (x: number, y: number): Spot => [
    A(wrist) + x * wH + y * d.handH * d.armSlope,
    wrist + y * d.handH,
  ];
  // Widths are parts of the hand's width and `bar` wants a radius, hence the halving: 0.27 becomes
  // 0.135 × wH.
  const finger = (from: Spot, to: Spot, width: number) =>
    bar(onHand(...from), onHand(...to), (width * wH) / 2);
  const palm: Stroke[] = [
    contour({
      wrist: onHand(0.95, 0),
      thumb: onHand(1.1, 0.2),
      knuckle: onHand(1.06, 0.5),
    })('wrist', 'knuckle'),
    bow(onHand(1.06, 0.5), onHand(0.5, 0.62), onHand(-0.06, 0.5)),
    contour({ knuckle: onHand(-0.06, 0.5), side: onHand(-0.06, 0.22), wrist: onHand(0.05, 0) })(
      'knuckle',
      'wrist',
    ),
  ];
  // Palm and fingers are separate closed parts that overlap. They run the same way round, so SVG's
  // default nonzero fill leaves no holes where they cross.
  const hand = [
    palm,
    [finger([1.02, 0.2], [1.28, 0.5], 0.26)],
    [finger([0.92, 0.5], [0.94, 0.84], 0.27)],
    [finger([0.65, 0.5], [0.66, 0.92], 0.27)],
    [finger([0.38, 0.5], [0.39, 0.87], 0.27)],
    [finger([0.1, 0.45], [0.12, 0.74], 0.25)],
  ];

  const [a1, a2] = [d.ankleX - d.ankleHalf, d.ankleX + d.ankleHalf];
  // The lower end touches the sole, except that toes with a radius under 2.4 end 0.6 above it.
  const toe = (x: number, top: number, radius: number) =>
    bar([x, sole - top - radius], [x, sole - radius - (radius < 2.4 ? 0.6 : 0)], radius);
  // The toes spread from 3 inside the ankle to 4 outside it. The big toe's centre and radius are
  // both 0.16 of that width, so it just touches the inner border; the last toe reaches 0.91 +
  // 0.077 = 0.987 and stays within the outer one.
  const wide = a2 + 4 - (a1 - 3);
  const frontFoot = [
    [
      contour({
        ankle: [a2 - 0.4, ankle],
        malleolus: [a2 + 0.2, ankle + 0.16 * d.footH],
        side: [a2 + 2.4, sole - 0.42 * d.footH],
        toes: [a2 + 3.4, sole - 5],
      })('ankle', 'toes'),
      contour({
        toes: [a1 - 2.6, sole - 5],
        side: [a1 - 1.8, sole - 0.42 * d.footH],
        malleolus: [a1 - 0.4, ankle + 0.13 * d.footH],
        ankle: [a1 + 0.4, ankle],
      })('toes', 'ankle'),
    ],
    [toe(a1 - 3 + wide * 0.16, 3, wide * 0.16)],
    ...[0.41, 0.59, 0.76, 0.91].map((x, n) => [
      toe(a1 - 3 + wide * x, 4 + n * 0.7, wide * (0.095 - n * 0.006)),
    ]),
  ];
  const backFoot = [
    [
      contour({
        ankle: [a2 - 0.4, ankle],
        tendon: [a2 - 1.2, ankle + 0.3 * d.footH],
        heel: [a2 + 0.6, sole - 0.28 * d.footH],
        under: [a2 - 2.6, sole - 0.6],
        sole: [d.ankleX, sole],
        underInside: [a1 + 2.6, sole - 0.6],
        heelInside: [a1 - 0.6, sole - 0.28 * d.footH],
        tendonInside: [a1 + 1.2, ankle + 0.3 * d.footH],
        ankleInside: [a1 + 0.4, ankle],
      })('ankle', 'ankleInside'),
    ],
  ];

  // The keys become part of the region ids below, so they must match those of the geometry. A limb
  // runs down its outside, straight across the joint and up its inside; the closing line or a
  // reversed seam completes it.
  const limb: Record<string, Stroke[][]> = {
    upper_arm: [[shoulderLine('seam', 'elbow'), innerArm('elbow', 'armpit'), backwards(seam)]],
    forearm: [[shoulderLine('elbow', 'wrist'), innerArm('wrist', 'elbow')]],
    hand,
    thigh: [[flank('hip', 'knee'), innerLeg('knee', 'crotch'), backwards(groin)]],
    leg: [[flank('knee', 'ankle'), innerLeg('ankle', 'knee')]],
    foot: isFront ? frontFoot : backFoot,
  };
  // Starts on the centre line and ends on it, so closing the path draws the inner edge. The second
  // piece ends at the hip, where the first `bow` must begin.
  const buttock: Stroke[] = [
    backwards(buttockTop),
    flank('buttockTop', 'hip'),
    bow(
      [d.hipW, H],
      [d.hipW, at.buttockFold - 4],
      [d.hipW - 5, at.buttockFold + 3],
      [d.hipW * 0.56, at.buttockFold + 3],
    ),
    bow(
      [d.hipW * 0.56, at.buttockFold + 3],
      [d.hipW * 0.26, at.buttockFold + 3],
      [1, at.buttockFold],
      [0, at.buttockFold - 8],
    ),
  ];

  // The half runs down one side; its mirror image is then walked back up, which needs both the
  // strokes and their order reversed.
  const whole = (half: Stroke[]): Stroke[] => [...half, ...half.map(mirrorOf).map(backwards).toReversed()];
  const trunkSide = isFront
    ? [backwards(neckline), shoulderLine('base', 'seam'), seam, flank('armpit', 'hip'), groin]
    : [backwards(neckline), shoulderLine('base', 'seam'), seam, flank('armpit', 'buttockTop'), buttockTop];

  const onHead = (x: number, y: number): Spot => [x * d.headRx, at.head + y * d.headRy];
  // Just `top` to `under` is drawn. `otherSide` and `otherChin` mirror the spots across the
  // centre, which makes the line level at both ends, so the two halves of the head meet without a
  // point.
  const skull = contour({
    otherSide: onHead(-0.66, -0.78),
    top: onHead(0, -1),
    crown: onHead(0.66, -0.78),
    temple: onHead(0.98, -0.2),
    cheek: onHead(isAdult ? 0.9 : 0.98, isAdult ? 0.35 : 0.3),
    jaw: onHead(isAdult ? 0.66 : 0.74, isAdult ? 0.74 : 0.72),
    chin: onHead(0.26, 0.97),
    under: onHead(0, 1),
    otherChin: onHead(-0.26, 0.97),
  });
  const ear = (side: 1 | -1) => [
    bar(onHead(side * 0.98, -0.06), onHead(side * 0.95, 0.2), d.headRx * (isAdult ? 0.13 : 0.1)),
  ];

  const regions = new Map<string, string>();
  // The parts become subpaths of a single path, so a hand with its fingers is still one region.
  // The map keeps the order of adding, with the head last, after the neck it overlaps.
  const add = (id: string, parts: Stroke[][], sign: 1 | -1 = 1) =>
    regions.set(id, parts.map(part => pathOf(part, CENTRE, sign)).join(''));
  add(`neck_${view}`, [whole([shoulderLine('skull', 'base'), neckline])]);
  add(isFront ? 'anterior_trunk' : 'posterior_trunk', [whole(trunkSide)]);
  for (const side of ['left', 'right'] as const) {
    for (const [part, parts] of Object.entries(limb)) {
      add(`${side}_${part}_${view}`, parts, sideSign(side, view));
    }
    if (!isFront) add(`${side}_buttock`, [buttock], sideSign(side, view));
  }
  if (isFront) {
    add('genitalia', [
      whole([
        bow([0, H - 6], [3, H - 6], [7, H - 4]),
        bow([7, H - 4], [6.4, H + 5], [4, H + 14], [0, H + 14]),
      ]),
    ]);
  }
  add(`head_${view}`, [whole([skull('top', 'under')]), ear(1), ear(-1)]);

  const details: string[] = [];
  // Draws a detail on both sides and leaves it open, as closing would add a chord across the
  // curve.
  const line = (...strokes: Stroke[]) => {
    for (const sign of [1, -1] as const) details.push(pathOf(strokes, CENTRE, sign, false));
  };
  for (const gap of [0.24, 0.52, 0.79]) line(bow(onHand(gap, 0.6), onHand(gap + 0.01, 0.86)));
  if (isFront) {
    line(bow([4, S + 5.5], [14, S + 3], [d.shoulderW - 4, S + 4]));
    if (isAdult) line(bow([4, S + 33], [15, S + 37], [d.armpitW - 3, S + 31]));
    line(bow([0, at.waist + 4], [1, at.waist + 4], [1, at.waist + 7]));
    line(bow([d.kneeX - 4.5, knee + 4], [d.kneeX, knee + 9], [d.kneeX + 4.5, knee + 4]));
    line(bow(onHead(0.24, -0.02), onHead(0.4, -0.1), onHead(0.56, -0.02)));
    line(bow(onHead(0, 0.26), onHead(0.1, 0.3), onHead(0.13, 0.22)));
    line(bow(onHead(0, 0.55), onHead(0.14, 0.55), onHead(0.24, 0.53)));
  } else {
    // This line lies on the centre, so it is added once; `line` would lay it twice over itself.
    details.push(pathOf([bow([0, S + 10], [0, at.buttockTop - 4])], CENTRE, 1, false));
    line(bow([9, S + 18], [10, S + 34], [17, S + 42], [25, S + 34]));
    line(bow([d.kneeX - 5.5, knee + 5], [d.kneeX, knee + 2.5], [d.kneeX + 5.5, knee + 5]));
    line(bow([A(elbow) + 4.5, elbow - 5], [A(elbow) + 8, elbow - 1.5], [A(elbow) + 11.5, elbow - 5]));
  }
  return { regions, details };
}

/**
 * Callers get the same stored object again, so its map and list must not be changed.
 */
const drawn = new Map<string, BodyOutlines>();

/** The figure as it is seen, made once. */
export function bodyOutlines(figure: BodyFigureName, view: BodyView): BodyOutlines {
  const name = `${figure} ${view}`;
  const outlines = drawn.get(name) ?? draw(figure, view);
  drawn.set(name, outlines);
  return outlines;
}
