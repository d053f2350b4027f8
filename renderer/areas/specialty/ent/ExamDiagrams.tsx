/*
 * Turns coded examination findings into small line drawings of the ear drum, tonsils, nose and
 * neck. Each diagram works out positions and sizes from its codes and hands the shapes to one
 * shared frame, which adds the accessible label and an optional caption. Coordinates are units of
 * the drawing's own view box, not pixels. Nothing here holds state, and codes without a drawing of
 * their own fall back to a plain picture while the label still names them.
 */
import type { ReactNode } from 'react';
import type { Side } from './entRecords';
import './exam-diagrams.css';

const words = (code: string) => code.replaceAll('_', ' ');

/**
 * Width and height span the view box in which the children are placed, while the shown pair is the
 * size on the page. A box of 140 by 110 shown at 150 by 118 is enlarged by about 1.07, so the two
 * pairs should keep nearly the same proportions.
 */
interface DrawingProps {
  width: number;
  height: number;
  /** How large it stands there. */
  shown: readonly [width: number, height: number];
  /**
   * Read out in place of the picture, so it names the finding even where the shapes cannot show
   * it.
   */
  label: string;
  caption?: string;
  children: ReactNode;
}

const Drawing = ({ width, height, shown, label, caption, children }: DrawingProps) => (
  <figure className="xd">
    <svg viewBox={`0 0 ${width} ${height}`} width={shown[0]} height={shown[1]} role="img" aria-label={label}>
      {children}
    </svg>
    {caption && <figcaption>{caption}</figcaption>}
  </figure>
);

interface TympanicMembraneProps {
  side?: Side;
  /** The code of the ear drum. */
  finding?: string;
  /**
   * Appears as a caption only when it is given and is not clear.
   */
  canal?: string;
}

/** An ear drum as it was seen. The handle and the light lie on opposite sides in the two ears. */
export function TympanicMembraneDiagram({ side = 'right', finding, canal }: TympanicMembraneProps) {
  // The drum is centred at 60 in a box 120 wide, so a left ear is the right one mirrored: x
  // becomes 120 minus x. The knob at 54 stands at 66 on the left, and shapes added later need the
  // same pair.
  const isRight = side === 'right';
  // A drum that could not be seen gets neither handle nor light, as drawing them would claim that
  // they were observed.
  const isHidden = finding === 'not_visualised';
  const tone = finding === 'effusion' || isHidden ? finding : 'plain';
  // A missing finding is drawn as bright as an intact drum; the label, which then says not
  // recorded, is what tells the two apart.
  const isBright = !finding || finding === 'intact';
  return (
    <Drawing
      width={120}
      height={130}
      shown={[120, 130]}
      label={`${side} tympanic membrane: ${finding || 'not recorded'}`}
      caption={canal && canal !== 'clear' ? `canal: ${words(canal)}` : undefined}
    >
      <text x={60} y={8} textAnchor="middle" className="xd-title">
        {isRight ? 'Right' : 'Left'}
      </text>
      <circle className="xd-canal" cx={60} cy={60} r={50} />
      <circle className="xd-drum" data-tone={tone} cx={60} cy={60} r={44} />
      {!isHidden && (
        <>
          <path className="xd-malleus" d={`M${isRight ? 54 : 66} 36L60 64`} />
          <circle className="xd-knob" cx={isRight ? 54 : 66} cy={36} r={3} />
          <path
            className="xd-light"
            data-dull={!isBright || undefined}
            d={isRight ? 'M60 66L86 86L70 90z' : 'M60 66L34 86L50 90z'}
          />
        </>
      )}
      <DrumMark finding={finding} isRight={isRight} />
    </Drawing>
  );
}

/**
 * Adds the mark of one finding on top of the drum. Marks off the centre are mirrored like the
 * handle, for example the perforation at 72 on the right and 48 on the left, while fluid and
 * retraction look the same in both ears.
 */
function DrumMark({ finding, isRight }: { finding?: string; isRight: boolean }) {
  if (finding === 'perforation') return <circle className="xd-hole" cx={isRight ? 72 : 48} cy={70} r={11} />;
  if (finding === 'effusion')
    return (
      <>
        <path className="xd-fluid" d="M20 64Q64 78 100 64" />
        <circle className="xd-bubble" cx={46} cy={76} r={3} />
        <circle className="xd-bubble" cx={68} cy={80} r={2.4} />
      </>
    );
  if (finding === 'retraction') return <circle className="xd-retraction" cx={60} cy={60} r={22} />;
  if (finding === 'grommet')
    return (
      <>
        <circle className="xd-grommet" cx={isRight ? 70 : 50} cy={72} r={7} />
        <circle className="xd-grommet-hole" cx={isRight ? 70 : 50} cy={72} r={2} />
      </>
    );
  if (finding === 'cholesteatoma')
    return <ellipse className="xd-pale" cx={isRight ? 50 : 70} cy={48} rx={12} ry={9} />;
  // Reached by an intact, hidden or missing finding, and by a code that has no mark.
  return null;
}

/**
 * Indexed by the grade from 0 to 4, in units of the view box.
 */
const TONSIL_RADII = [6, 11, 16, 21, 26];

/** Tonsils by their grade: the larger, the nearer to the middle. */
export function TonsilsDiagram({ grade }: { grade?: string | number }) {
  const text = String(grade ?? '');
  // The empty text needs its own test because Number('') is 0 and would pass as grade 0. Other
  // text that is not a number becomes NaN, which fails the comparison.
  const isDrawn = text !== '' && text !== 'absent' && Number(text) >= 0;
  // A grade outside the list gets radius 0. Below, the centres move apart slightly as the radius
  // grows, yet the inner edges approach the middle at 70: grade 0 has radius 6, centres 52 and 88
  // and edges 58 and 82; grade 3 has radius 21, centres 49 and 91, and both edges meet at 70;
  // grade 4 overlaps.
  const radius = TONSIL_RADII[Number(text)] ?? 0;
  return (
    <Drawing
      width={140}
      height={110}
      shown={[150, 118]}
      label={`Tonsils grade ${text || '?'}`}
      caption={text === 'absent' ? 'Tonsils absent' : text ? `Tonsils grade ${text}` : 'Tonsils —'}
    >
      <ellipse className="xd-mouth" cx={70} cy={58} rx={60} ry={48} />
      <ellipse className="xd-throat" cx={70} cy={62} rx={30} ry={34} />
      <path className="xd-uvula" d="M66 28Q70 52 74 28" />
      {isDrawn &&
        [48 + 0.2 * (26 - radius), 92 - 0.2 * (26 - radius)].map(x => (
          <circle key={x} className="xd-tonsil" cx={x} cy={64} r={radius} />
        ))}
    </Drawing>
  );
}

/**
 * Units along x by which the septum and both nostrils move together inside a fixed outline. With
 * -8 the septum stands at 62 and the nostrils at 42 and 82. A code that is not listed is drawn
 * straight, though the caption still names it.
 */
const SHIFT: Readonly<Record<string, number>> = { deviated_left: -8, deviated_right: 8 };
const POLYP_RADII = [0, 5, 8, 11];

/** The nose from the front: a bent septum makes one side narrow. */
export function NoseDiagram({ septum, polyps }: { septum?: string; polyps?: string }) {
  const shift = SHIFT[septum ?? ''] ?? 0;
  // Takes the number after the prefix: grade_2 gives 2 and then radius 8. No value, another word
  // or a prefix without a number all give 0, which means no polyps in picture and caption.
  const grade = polyps?.startsWith('grade_') ? Number(polyps.slice(6)) || 0 : 0;
  // A grade beyond the list has no radius, so no circle is drawn, but the caption still carries
  // the grade.
  const radius = POLYP_RADII[grade] ?? 0;
  return (
    <Drawing
      width={140}
      height={110}
      shown={[150, 118]}
      label={`Nose: septum ${septum || '—'}, polyps ${polyps || 'none'}`}
      caption={`${septum ? words(septum) : 'septum —'}${grade === 0 ? '' : ` · polyps g${grade}`}`}
    >
      <path className="xd-skin" d="M58 6Q54 44 28 74Q20 102 50 104H90Q120 102 112 74Q86 44 82 6z" />
      {[50 + shift, 90 + shift].map(x => (
        <g key={x}>
          <ellipse className="xd-nostril" cx={x} cy={80} rx={13} ry={16} />
          {radius > 0 && <circle className="xd-polyp" cx={x} cy={80} r={radius} />}
        </g>
      ))}
      <path className="xd-septum" d={`M${70 + shift} 56V96`} />
    </Drawing>
  );
}

/**
 * Each level's name with the centre of its circle. A level counts as felt only if the name in the
 * nodes is exactly the same text; other names reach the label but colour nothing.
 */
const LEVELS: readonly [level: string, x: number, y: number][] = [
  ['I', 70, 30],
  ['II', 52, 48],
  ['III', 50, 70],
  ['IV', 52, 92],
  ['V', 90, 70],
  ['VI', 70, 86],
];

/** The levels of the neck's lymph nodes; those that were felt are red. */
export const NeckNodeLevelsDiagram = ({ nodes = [] }: { nodes?: readonly string[] }) => (
  <Drawing
    width={140}
    height={130}
    shown={[150, 140]}
    label={`Neck node levels: ${nodes.join(', ') || 'none'}`}
  >
    <path className="xd-skin" d="M54 34Q46 70 28 112Q26 124 40 126H100Q114 124 112 112Q94 70 86 34z" />
    <circle className="xd-skin" cx={70} cy={22} r={18} />
    {LEVELS.map(([level, x, y]) => (
      <g key={level} className="xd-node" data-felt={nodes.includes(level) || undefined}>
        <circle cx={x} cy={y} r={11} />
        <text x={x} y={y + 4} textAnchor="middle">
          {level}
        </text>
      </g>
    ))}
  </Drawing>
);
