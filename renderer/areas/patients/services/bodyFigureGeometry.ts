/*
 * Turns a table of body measures into the shapes of a drawn figure, one set for each figure and
 * view. Heights run from figureLevels into build, where most outlines are written as distances
 * from the body's centre line and then moved onto the canvas by placed or mirrored.
 * bodyFigureGeometry keeps each result and hands the same object to later callers, so nobody may
 * change it. normalisedPoint then divides a point by that geometry's width and height, the form in
 * which marks are stored.
 */
import type { BodyFigureName, BodyView } from './bodyRegions';

/**
 * Holds a distance from the centre line before placed has run, and a canvas coordinate afterwards.
 */
export type Point = readonly [x: number, y: number];

/** One region of a view, as a polygon or as an ellipse. */
export interface BodyShape {
  /**
   * Must equal an id in BODY_REGIONS, or the shape finds no label and no percent.
   */
  regionId: string;
  points?: Point[];
  ellipse?: { cx: number; cy: number; rx: number; ry: number };
}

export interface FigureGeometry {
  shapes: BodyShape[];
  width: number;
  height: number;
  sideLabels: { left: { x: number; y: number }; right: { x: number; y: number } };
}

// Stored marks are parts of these figures' width and height: a changed number moves the marks of old maps.
export const FIGURE_DIMENSIONS = {
  adult: {
    headRx: 17,
    headRy: 22,
    neckH: 14,
    neckW: 8,
    shoulderW: 34,
    armpitW: 31,
    waistW: 26,
    hipW: 33,
    trunkH: 136,
    armW: [19, 16, 13],
    armSlope: 0.12,
    upperArmH: 72,
    forearmH: 66,
    handH: 30,
    thighH: 104,
    legH: 100,
    footH: 24,
    kneeX: 17,
    kneeHalf: 10,
    ankleX: 16,
    ankleHalf: 6,
    buttH: 40,
  },
  child: {
    headRx: 24,
    headRy: 28,
    neckH: 10,
    neckW: 8,
    shoulderW: 30,
    armpitW: 28,
    waistW: 26,
    hipW: 29,
    trunkH: 110,
    armW: [17, 14, 12],
    armSlope: 0.12,
    upperArmH: 52,
    forearmH: 46,
    handH: 24,
    thighH: 70,
    legH: 64,
    footH: 20,
    kneeX: 15,
    kneeHalf: 9,
    ankleX: 14,
    ankleHalf: 6,
    buttH: 32,
  },
} as const;

/**
 * Both figures share this width, while the height follows from the measures: 434 for the adult and
 * 342 for the child.
 */
export const FIGURE_WIDTH = 200;
export const CENTRE = FIGURE_WIDTH / 2;

/** The heights and edges between which the figure is drawn. */
export function figureLevels(figure: BodyFigureName) {
  const d = FIGURE_DIMENSIONS[figure];
  // The 8 is the margin above the head; build adds the same below the soles.
  const head = 8 + d.headRy;
  // The neck starts 4 above the chin, so the head, drawn last, covers the joint. For the adult,
  // head is 30, neckTop 48 and shoulder 62.
  const neckTop = head + d.headRy - 4;
  const shoulder = neckTop + d.neckH;
  const hip = shoulder + d.trunkH;
  const waist = shoulder + 0.62 * d.trunkH;
  const elbow = shoulder + d.upperArmH;
  const wrist = elbow + d.forearmH;
  const knee = hip + d.thighH;
  const ankle = knee + d.legH;
  // Must stay between waist and hip, because buttockEdge is interpolated between their widths. For
  // the adult, 178 lies between 146.32 and 198, which gives an edge of about 30.3.
  const buttockTop = hip - 0.5 * d.buttH;
  return {
    head,
    neckTop,
    shoulder,
    armpit: shoulder + 24,
    waist,
    hip,
    elbow,
    wrist,
    fingertip: wrist + d.handH,
    knee,
    ankle,
    sole: ankle + d.footH,
    buttockTop,
    buttockFold: hip + 0.5 * d.buttH,
    /** Half the width of the trunk where the buttocks begin. */
    buttockEdge: d.waistW + ((d.hipW - d.waistW) * (buttockTop - waist)) / (hip - waist),
    /** The inner edge of the arm at a height. */
    armEdge: (y: number) => d.shoulderW + 1 + (y - shoulder) * d.armSlope,
  };
}

/** On the front view the patient's left is on the viewer's right. */
export const sideSign = (side: 'left' | 'right', view: BodyView): 1 | -1 =>
  (side === 'left') === (view === 'front') ? 1 : -1;

/**
 * A sign of -1 flips an outline to the other side of the centre: x 34 becomes 134 or 66.
 */
const placed = (points: readonly Point[], sign: 1 | -1 = 1): Point[] =>
  points.map(([x, y]) => [CENTRE + sign * x, y]);

/**
 * The second half runs backwards, so that the outline goes down one side and up the other; in the
 * same order its edges would cross.
 */
const mirrored = (half: readonly Point[]): Point[] =>
  placed([...half, ...half.toReversed().map(([x, y]): Point => [-x, y])]);

function build(figure: BodyFigureName, view: BodyView): FigureGeometry {
  const d = FIGURE_DIMENSIONS[figure];
  const at = figureLevels(figure);
  const { shoulder: S, hip: H, elbow, wrist, fingertip, knee, ankle, sole, armEdge: A } = at;
  const { hipW, kneeX, kneeHalf, ankleX, ankleHalf, handH } = d;
  // Widths at the shoulder, the elbow and the wrist.
  const [wU, wF, wH] = d.armW;
  // Inner and outer edges of knee and ankle, for the adult 7, 27, 10 and 22 from the centre.
  const [k1, k2, a1, a2] = [kneeX - kneeHalf, kneeX + kneeHalf, ankleX - ankleHalf, ankleX + ankleHalf];
  const isFront = view === 'front';

  // One half from top to bottom, as mirrored needs it. On the back it ends where the buttocks
  // begin, on the front at the hip.
  const trunkSide: Point[] = [
    [d.neckW + 4, S],
    [d.shoulderW - 6, S + 2],
    [d.shoulderW, S + 10],
    [d.armpitW, at.armpit],
    [d.waistW, at.waist],
    isFront ? [hipW, H] : [at.buttockEdge, at.buttockTop],
  ];
  // The keys become the middle of the region ids, so renaming one breaks the link to bodyRegions.
  // Neighbouring parts repeat the same two points at elbow, wrist, knee and ankle, which leaves no
  // gap between them.
  const limb: Record<string, Point[]> = {
    upper_arm: [
      [A(S), S + 4],
      [A(S) + 0.5 * wU, S],
      [A(S) + wU, S + 6],
      [A(elbow) + wF, elbow],
      [A(elbow), elbow],
    ],
    forearm: [
      [A(elbow), elbow],
      [A(elbow) + wF, elbow],
      [A(wrist) + wH, wrist],
      [A(wrist), wrist],
    ],
    hand: [
      [A(wrist), wrist],
      [A(wrist) + wH, wrist],
      [A(wrist) + wH + 3, wrist + 0.6 * handH],
      [A(wrist) + 0.5 * wH + 1, fingertip],
      [A(wrist) - 2, wrist + 0.7 * handH],
    ],
    thigh: [
      [2, H],
      [hipW, H],
      [k2, knee],
      [k1, knee],
    ],
    leg: [
      [k1, knee],
      [k2, knee],
      [a2, ankle],
      [a1, ankle],
    ],
    foot: isFront
      ? [
          [a1, ankle],
          [a2, ankle],
          [a2 + 4, sole - 5],
          [a2 + 2, sole],
          [a1 - 3, sole],
          [a1 - 3, sole - 6],
        ]
      : [
          [a1, ankle],
          [a2, ankle],
          [a2 + 1, sole - 4],
          [ankleX, sole],
          [a1 - 1, sole - 4],
        ],
  };
  // Starts at 0, so left and right meet on the centre line. It reaches below the hip over the
  // thigh and therefore has to come after the limbs.
  const buttock: Point[] = [
    [0, at.buttockTop],
    [at.buttockEdge, at.buttockTop],
    [hipW, H],
    [hipW - 3, at.buttockFold],
    [0.5 * hipW, at.buttockFold + 3],
    [1, at.buttockFold],
  ];
  // A whole outline around the centre, not a half, so it is placed without a side.
  const genitalia: Point[] = [
    [-6, H - 6],
    [6, H - 6],
    [5, H + 10],
    [0, H + 14],
    [-5, H + 10],
  ];
  // Ends 2 below the shoulder line, where the trunk, drawn next, covers it.
  const neck: Point[] = [
    [-d.neckW, at.neckTop],
    [d.neckW, at.neckTop],
    [d.neckW + 1, S + 2],
    [-d.neckW - 1, S + 2],
  ];

  const sides = ['left', 'right'] as const;
  // Later ones lie on top.
  const shapes: BodyShape[] = [
    { regionId: `neck_${view}`, points: placed(neck) },
    { regionId: isFront ? 'anterior_trunk' : 'posterior_trunk', points: mirrored(trunkSide) },
    ...sides.flatMap(side =>
      Object.entries(limb).map(([part, points]) => ({
        regionId: `${side}_${part}_${view}`,
        points: placed(points, sideSign(side, view)),
      })),
    ),
    ...(isFront
      ? [{ regionId: 'genitalia', points: placed(genitalia) }]
      : sides.map(side => ({
          regionId: `${side}_buttock`,
          points: placed(buttock, sideSign(side, view)),
        }))),
    { regionId: `head_${view}`, ellipse: { cx: CENTRE, cy: at.head, rx: d.headRx, ry: d.headRy } },
  ];
  // Stands 30 outside the arm's inner edge at the fingertips. For the adult's front view that is x
  // 185.16 for left and 14.84 for right; the back view swaps them.
  const label = (side: 'left' | 'right') => ({
    x: CENTRE + sideSign(side, view) * (A(fingertip) + 30),
    y: fingertip,
  });
  return {
    shapes,
    width: FIGURE_WIDTH,
    height: sole + 8,
    sideLabels: { left: label('left'), right: label('right') },
  };
}

/**
 * Filled on first use and never emptied; the key is figure and view.
 */
const known = new Map<string, FigureGeometry>();

/** The regions of one view of a figure, made once. Coordinates run right and down from the top left. */
export function bodyFigureGeometry(figure: BodyFigureName, view: BodyView): FigureGeometry {
  const name = `${figure} ${view}`;
  const geometry = known.get(name) ?? build(figure, view);
  known.set(name, geometry);
  return geometry;
}

/**
 * The centre of an ellipse, or the plain mean of a polygon's corners. That is not the centre of
 * its area: a side with more corners pulls the point towards it.
 */
export function shapeCentroid({ ellipse, points = [] }: BodyShape): { x: number; y: number } {
  if (ellipse) return { x: ellipse.cx, y: ellipse.cy };
  const mean = (axis: 0 | 1) => points.reduce((sum, point) => sum + point[axis], 0) / points.length;
  return { x: mean(0), y: mean(1) };
}

/**
 * Limits the result to 0 to 1 and keeps three decimals: 50 of 200 gives 0.25, and a point beyond
 * the edge gives 0 or 1.
 */
const part = (value: number, whole: number) =>
  Math.round(Math.min(1, Math.max(0, value / whole)) * 1000) / 1000;

/** A point as marks are stored: parts of the figure's width and height. */
export const normalisedPoint = (
  { width, height }: Pick<FigureGeometry, 'width' | 'height'>,
  { x, y }: { x: number; y: number },
): { x: number; y: number } => ({ x: part(x, width), y: part(y, height) });
