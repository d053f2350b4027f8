/*
 * Draws hearing thresholds and ear drum movement as SVG charts, and puts the audiogram's summary
 * into words. Measured values become coordinates through the scale functions of hearingRules, so
 * grid, bands, curves and signs share one geometry per chart. Each chart walks through both sides
 * and leaves out what was not measured. No state is kept, which lets the same charts show a saved
 * test and one that is still being typed.
 */
import type { ReactNode } from 'react';
import { AUDIOGRAM_FREQUENCIES } from '#core/clinical/hearing';
import { Tag } from '#ui/badges/Tag';
import {
  type AudiogramRecord,
  type AudiogramSummary,
  SIDES,
  type Side,
  type TympanogramEar,
  type TympanogramRecord,
} from './entRecords';
import { HEARING_GRADE_LABELS, HEARING_LOSS_TYPE_LABELS, TYMPANOGRAM_TYPE_LABELS } from './entWords';
import {
  AUDIOGRAM_BANDS,
  AUDIOGRAM_DB_GRID,
  type AudiogramPoint,
  CONDUCTIONS,
  type Conduction,
  complianceY,
  frequencyX,
  isFlat,
  levelY,
  linePath,
  peakOf,
  pointsOf,
  pressureX,
  SHEET,
  TYMPANOGRAM,
  tympanogramCourse,
} from './hearingRules';
import './hearing.css';

interface AudiogramChartProps {
  /**
   * Holds a set of levels for each side and each conduction; pointsOf turns one such set into the
   * points to draw.
   */
  thresholds: AudiogramRecord['thresholds'];
  /** The same in words. */
  ariaSummary?: string;
}

/** Hearing thresholds with the usual signs: right red and round, left blue and crossed. */
export function AudiogramChart({ thresholds, ariaSummary = 'Audiogram' }: AudiogramChartProps) {
  // The edges of the plot come from the sheet, but some label positions below are plain numbers,
  // such as 394 for the frequencies and 413 for the axis title, and have to be moved by hand if
  // the sheet changes. The bands are drawn before grid and signs so that they lie beneath them.
  // Their height is levelY(to) minus levelY(from), which needs a scale where louder levels lie
  // lower.
  const { left, right, top, bottom, width, height } = SHEET;
  return (
    <svg className="he-audiogram" viewBox={`0 0 ${width} ${height}`} role="img" aria-label={ariaSummary}>
      {AUDIOGRAM_BANDS.map(({ code, from, to }, at) => (
        <g key={code}>
          <rect
            className="he-band"
            data-even={at % 2 === 0 || undefined}
            x={left}
            width={right - left}
            y={levelY(from)}
            height={levelY(to) - levelY(from)}
          />
          <text className="he-grade" x={right - 4} y={levelY(to) - 4} textAnchor="end">
            {HEARING_GRADE_LABELS.label(code)}
          </text>
        </g>
      ))}
      {AUDIOGRAM_FREQUENCIES.map(hertz => (
        <g key={hertz}>
          <path className="he-grid" d={`M${frequencyX(hertz)} ${top}V${bottom}`} />
          <text x={frequencyX(hertz)} y={394} textAnchor="middle">
            {hertz}
          </text>
        </g>
      ))}
      {AUDIOGRAM_DB_GRID.map(decibels => (
        <g key={decibels}>
          <path
            className="he-grid"
            data-limit={decibels === 20 || undefined}
            d={`M${left} ${levelY(decibels)}H${right}`}
          />
          {decibels % 20 === 0 && (
            <text x={52} y={levelY(decibels) + 4} textAnchor="end">
              {decibels}
            </text>
          )}
        </g>
      ))}
      <rect className="he-frame" x={left} y={top} width={right - left} height={bottom - top} />
      <text className="he-axis" x={10} y={20}>
        dB HL
      </text>
      <text className="he-axis" x={(left + right) / 2} y={413} textAnchor="middle">
        Frequency (Hz)
      </text>
      {SIDES.map(side =>
        CONDUCTIONS.map(kind => (
          <Measured
            key={`${side} ${kind}`}
            side={side}
            kind={kind}
            points={pointsOf(thresholds[side][kind])}
          />
        )),
      )}
    </svg>
  );
}

interface MeasuredProps {
  side: Side;
  kind: Conduction;
  points: readonly AudiogramPoint[];
}

/**
 * One ear and one conduction. Only air conduction is joined by a line, and that takes at least two
 * points; a single threshold shows just its sign. The points arrive already placed, so each
 * carries its frequency as key and its x and y for the sign.
 */
const Measured = ({ side, kind, points }: MeasuredProps) => (
  <g className="he-ear" data-side={side}>
    {kind === 'air' && points.length > 1 && <path className="he-line" d={linePath(points)} />}
    {points.map(point => (
      <Sign key={point.hertz} side={side} kind={kind} {...point} />
    ))}
  </g>
);

/**
 * Picks the sign by conduction first and by side second. The attribute gives each sign a name of
 * its own, such as right-air-1000.
 */
function Sign({ side, kind, hertz, x, y }: Omit<MeasuredProps, 'points'> & AudiogramPoint) {
  const name = { 'data-point': `${side}-${kind}-${hertz}` };
  const isRight = side === 'right';
  // Bone signs stand 15 units beside the true frequency, to the left for the right ear and to the
  // right for the left ear. So they remain readable when air and bone, or both ears, have the same
  // level. The added 6 lowers the baseline, since text is placed by its baseline and not by its
  // middle.
  if (kind === 'bone')
    return (
      <text {...name} x={x + (isRight ? -15 : 15)} y={y + 6} textAnchor="middle">
        {isRight ? '<' : '>'}
      </text>
    );
  if (isRight) return <circle {...name} cx={x} cy={y} r={6.5} />;
  // Two diagonal strokes crossing at the point. For a point at 100, 50 the first runs from 94.5,
  // 44.5 to 105.5, 55.5 and the second from 105.5, 44.5 to 94.5, 55.5.
  return <path {...name} d={`M${x - 5.5} ${y - 5.5}l11 11M${x + 5.5} ${y - 5.5}l-11 11`} />;
}

/**
 * A plain function and not a component: it returns a path with its own key, so that the result can
 * stand directly in a mapped list. The colour is handed in, which leaves the choice to the caller.
 */
export function tympanogramCurve(side: Side, ear: TympanogramEar | undefined, colour: string): ReactNode {
  const course = ear ? tympanogramCourse(ear) : [];
  // Covers both an ear that is missing and one for which tympanogramCourse yields nothing to draw.
  if (course.length === 0) return null;
  const points = course.map(({ daPa, ml }) => ({ x: pressureX(daPa), y: complianceY(ml) }));
  return (
    <path key={side} data-curve={side} className="he-curve" style={{ stroke: colour }} d={linePath(points)} />
  );
}

interface PeakProps {
  side: Side;
  ear: TympanogramEar | undefined;
  colour: string;
}

/** Where an ear moves best, down to the pressure that belongs to it. */
export function TympanogramPeakMarker({ side, ear, colour }: PeakProps) {
  // An ear without a type was not classified and a flat one has no peak, so neither gets a marker.
  // The check must precede peakOf, whose result is used without a further test.
  if (!ear?.type || isFlat(ear)) return null;
  const { pressure, compliance } = peakOf(ear);
  // The marker starts here and falls straight to the foot of the chart, so the pressure can be
  // read off the lower axis.
  const [x, y] = [pressureX(pressure), complianceY(compliance)];
  return (
    <g data-peak={side} className="he-peak" style={{ stroke: colour }}>
      <path d={`M${x} ${y}V${TYMPANOGRAM.foot}`} />
      <circle cx={x} cy={y} r={4.5} />
    </g>
  );
}

/**
 * Shared by the curve and its peak, so that both of one ear match.
 */
const COLOURS: Readonly<Record<Side, string>> = {
  right: 'var(--mantine-color-red-7)',
  left: 'var(--mantine-color-blue-7)',
};

/** How the ear drums move, beside what is normal. */
export function TympanogramChart({ ears }: { ears: TympanogramRecord['ears'] }) {
  // The view box below is a fixed 308 by 160 and does not follow these measures, so a change of
  // one needs a look at the other. The normal field spans -100 to 50 daPa and 0.3 to 1.6 ml. As y
  // grows downwards in SVG, its top is the place of 1.6 and its height is the place of 0.3 minus
  // that of 1.6.
  const { left, right, foot } = TYMPANOGRAM;
  // The chart in words for its label. An ear whose type has no label reads as not measured.
  const words = SIDES.map(
    side => `${side} ${TYMPANOGRAM_TYPE_LABELS.label(ears[side].type) || 'not measured'}`,
  );
  return (
    <svg
      className="he-tympanogram"
      viewBox="0 0 308 160"
      role="img"
      aria-label={`Tympanogram: ${words.join(', ')}`}
    >
      <rect
        className="he-normal"
        x={pressureX(-100)}
        width={pressureX(50) - pressureX(-100)}
        y={complianceY(1.6)}
        height={complianceY(0.3) - complianceY(1.6)}
        rx={4}
      />
      {[0, 0.5, 1, 1.5, 2].map(ml => (
        <g key={ml}>
          <path className="he-grid" d={`M${left} ${complianceY(ml)}H${right}`} />
          <text x={left - 6} y={complianceY(ml) + 4} textAnchor="end">
            {ml}
          </text>
        </g>
      ))}
      {[-400, -200, 0, 200].map(daPa => (
        <text key={daPa} x={pressureX(daPa)} y={foot + 14} textAnchor="middle">
          {daPa}
        </text>
      ))}
      <text x={2} y={8}>
        ml
      </text>
      <text x={(left + right) / 2} y={foot + 27} textAnchor="middle">
        daPa
      </text>
      {SIDES.map(side => tympanogramCurve(side, ears[side], COLOURS[side]))}
      {SIDES.map(side => (
        <TympanogramPeakMarker key={side} side={side} ear={ears[side]} colour={COLOURS[side]} />
      ))}
    </svg>
  );
}

/** Each ear in words, and whether they differ too much. */
export const AudiogramSummaryLine = ({ s }: { s: AudiogramSummary }) => (
  <div className="he-ears">
    {SIDES.map(side => {
      // An undefined average marks the ear as incomplete and hides its other values. The test is
      // against undefined and not for truth, because an average of 0 dB is a real result; the same
      // holds for an air–bone gap of 0. Grade and type appear only when their vocabulary knows the
      // code.
      const { pta, grade, type, needsMasking, airBoneGap } = s.ears[side];
      return (
        <p key={side} data-side={side}>
          <b>{side === 'right' ? 'Right:' : 'Left:'}</b>{' '}
          {pta === undefined ? (
            'incomplete'
          ) : (
            <>
              PTA {pta} dB {HEARING_GRADE_LABELS.has(grade) && <HEARING_GRADE_LABELS.Badge of={grade} />}{' '}
              {HEARING_LOSS_TYPE_LABELS.has(type) && HEARING_LOSS_TYPE_LABELS.label(type)}
              {needsMasking && 'type uncertain: repeat with masking'}
              {airBoneGap !== undefined && ` (air–bone gap ${airBoneGap} dB)`}
            </>
          )}
        </p>
      );
    })}
    {s.asymmetric && <Tag color="urgent">Asymmetric (≥ 15 dB) — refer</Tag>}
  </div>
);
