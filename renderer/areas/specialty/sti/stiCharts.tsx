/*
 * Draws four small SVG graphics for an STI episode: a timeline of its visits, the stages of
 * syphilis, the path through HIV testing and a map of anogenital findings. Each component works
 * out positions, colours and wording from its props and hands the shapes to Graphic or
 * GraphicCard, with no state of its own. The timeline gets its coordinates from placeVisits, which
 * counts in whole days through dayNumber. The findings map first reduces the exam answers with
 * anogenitalFindings, so that shapes and label rest on the same reading. Colours and the text
 * anchoring of edge are shared between the graphics.
 */
import { counted } from '#core/display/counts';
import { type Fields, inside, listOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import type { StiEpisode } from '../services/stiRecords';
import { Graphic, GraphicCard, LegendDot } from '../shared/GraphicCard';
import { ANOGENITAL_PLACES, type ExamPart, SYPHILIS_STAGES } from './firstVisitForms';

const color = (name: string) => `var(--mantine-color-${name})`;
/**
 * The order of the names must match the order of the constants. The cast promises seven strings,
 * because map alone yields a plain string array.
 */
const [GREEN, BLUE, AMBER, RED, VIOLET, GREY, LINE] = [
  ...['green-7', 'blue-6', 'yellow-7', 'red-7', 'violet-7', 'gray-4', 'gray-3'].map(color),
] as [string, string, string, string, string, string, string];

/** Whole days since 1970 by the calendar; none for an empty date. */
export const dayNumber = (day: string): number | undefined => {
  // Cutting to ten characters lets a full timestamp count as its date, and reading it as UTC
  // midnight keeps the local clock from moving it to a neighbouring day: "1970-01-02T09:30" gives
  // 1. The first day is 0, so callers must test for undefined and not for a falsy value.
  const at = Date.parse(`${day.slice(0, 10)}T00:00:00Z`);
  return Number.isNaN(at) ? undefined : Math.floor(at / 86_400_000);
};

const LEFT = 12;
const RIGHT = 548;
const APART = 68;

/** Where the visits of an episode stand along its time; close ones are kept apart, none leaves the drawing. */
function placeVisits({ visits }: Pick<StiEpisode, 'visits'>, today: string) {
  // Voided visits and those without a readable date drop out here. The sort matters: the pass that
  // keeps marks apart looks back at the previous mark only.
  const valid = visits
    .filter(({ voided }) => !voided)
    .flatMap(visit => {
      const day = dayNumber(visit.visitDate);
      return day === undefined ? [] : [{ visit, day }];
    })
    .sort((a, b) => a.day - b.day);
  // The assertion holds for a valid date alone, so the caller must pass a real day as today.
  const now = dayNumber(today)!;
  const reviews = valid.flatMap(({ visit }) => dayNumber(visit.reviewDate) ?? []);
  // Past review dates stretch the scale too, although they are not drawn as booked. Because today
  // is always in the list, the minimum and maximum are never taken of nothing.
  const days = [...valid.map(({ day }) => day), ...reviews, now];
  const [first, last] = [Math.min(...days), Math.max(...days)];
  // Maps the first day to 12 and the last to 548. When everything falls on one day, the divisor of
  // at least 1 prevents a division by zero and the mark stands at 12.
  const at = (day: number) => LEFT + ((day - first) / Math.max(1, last - first)) * (RIGHT - LEFT);
  let before = Number.NEGATIVE_INFINITY;
  const marks = valid.map(({ visit, day }) => {
    // With visits on days 0 and 7 and today on day 70, the second belongs at 65.6 but is moved to
    // 12 + 68 = 80. The limit at RIGHT outranks the gap, so crowded late visits may share the
    // right edge.
    before = Math.min(RIGHT, Math.max(at(day), before + APART));
    return { visit, x: before };
  });
  // Reviews stand at their true place in time, without the shifting that visits get. The Set
  // leaves one mark for each day, which also lets the drawing use x as a unique key. A review due
  // today is no longer counted as booked.
  return { marks, booked: [...new Set(reviews)].filter(day => day > now).map(at) };
}

/**
 * Text near a border grows inwards so that it is not cut off: at 12 it starts there, at 548 it
 * ends there, and between 40 and 520 it is centred.
 */
const edge = (x: number) => (x < 40 ? 'start' : x > 520 ? 'end' : 'middle');

export function StiEpisodeTimeline({ episode, today }: { episode: StiEpisode; today: string }) {
  const { marks, booked } = placeVisits(episode, today);
  // An episode whose visits are all voided or undated gets no figure at all, not an empty axis.
  if (marks.length === 0) return null;
  const label = marks
    .map(
      ({ visit }) =>
        `${visit.visitKind === 'first' ? 'first visit' : 'review'} ${formatDay(visit.visitDate)}`,
    )
    .join(', ');
  return (
    <figure className="st-timeline">
      <figcaption>
        Episode timeline <small>{counted(marks.length, 'visit')}</small>
      </figcaption>
      <Graphic label={`Episode timeline: ${label}.`} width={560} height={72} most={560}>
        <line x1={LEFT} x2={RIGHT} y1={38} y2={38} stroke={LINE} strokeWidth={2} />
        {booked.map(x => (
          <g key={x}>
            <line x1={x} x2={x} y1={26} y2={50} stroke={AMBER} strokeWidth={2} strokeDasharray="3 3" />
            <text x={x} y={64} textAnchor={edge(x)}>
              review
            </text>
          </g>
        ))}
        {marks.map(({ visit, x }) => {
          const fill = visit.signedAt ? GREEN : BLUE;
          return (
            <g key={visit._id}>
              <text x={x} y={22} textAnchor={edge(x)}>
                {visit.visitKind === 'first' ? 'First' : 'Review'}
              </text>
              {visit.visitKind === 'first' ? (
                <circle cx={x} cy={38} r={6} fill={fill} />
              ) : (
                <rect x={x - 5} y={33} width={10} height={10} fill={fill} />
              )}
              <text x={x} y={62} textAnchor={edge(x)}>
                {formatDay(visit.visitDate)}
              </text>
            </g>
          );
        })}
      </Graphic>
      <p className="gc-foot">
        <LegendDot color={GREEN}>signed</LegendDot>
        <LegendDot color={BLUE}>open</LegendDot>
        <span>● first · ■ review · ┊ booked review</span>
      </p>
    </figure>
  );
}

export function SyphilisStagesChart({ active, titre }: { active: string; titre?: number }) {
  // An unknown or empty key finds no stage: every dot stays grey, the hint says so and the foot
  // asks for a stage. The titre is shown only beside a known stage, and a titre of 0 counts as
  // none.
  const stage = SYPHILIS_STAGES.find(({ key }) => key === active);
  const cure = titre ? ` RPR 1:${titre} — a fourfold fall confirms cure.` : '';
  return (
    <GraphicCard
      title="Syphilis — natural history"
      hint={stage?.label ?? 'stage not recorded'}
      label={`Syphilis stages. Current stage: ${stage?.label ?? 'not recorded'}.`}
      width={560}
      height={86}
      most={640}
      foot={
        stage
          ? `Stage drives treatment duration (late latent / unknown = benzathine penicillin weekly × 3).${cure}`
          : 'Record a stage and RPR titre to track treatment and the test of cure.'
      }
    >
      <line x1={30} x2={530} y1={44} y2={44} stroke={LINE} strokeWidth={2} />
      {SYPHILIS_STAGES.map(({ key, label, sub }, index) => {
        // Stages stand 125 apart, so a fifth one falls on 30 + 4 × 125 = 530, the end of the line.
        // More stages would need a smaller step.
        const x = 30 + index * 125;
        const isActive = key === active;
        return (
          <g key={key}>
            <circle cx={x} cy={44} r={isActive ? 10 : 7} fill={isActive ? VIOLET : GREY} />
            <text x={x} y={24} textAnchor={edge(x)} fontWeight={isActive ? 700 : 400}>
              {label}
            </text>
            <text x={x} y={72} textAnchor={edge(x)}>
              {sub}
            </text>
          </g>
        );
      })}
    </GraphicCard>
  );
}

interface BoxProps {
  x: number;
  y: number;
  label: string;
  /** Undefined where the result did not lead there. */
  lit?: string;
}

/**
 * One optional colour decides the whole look: with lit, fill and border take it and the text turns
 * bold white; without it, the box is white with a grey border. The size is fixed at 104 by 32, and
 * the connecting lines of the HIV chart count on that: a box at x 20 ends at 124, where the next
 * line starts.
 */
const Box = ({ x, y, label, lit }: BoxProps) => (
  <g>
    <rect
      x={x}
      y={y}
      width={104}
      height={32}
      rx={8}
      fill={lit ?? '#fff'}
      stroke={lit ?? GREY}
      strokeWidth={1.5}
    />
    <text
      x={x + 52}
      y={y + 20}
      textAnchor="middle"
      style={{ fill: lit && '#fff', fontWeight: lit ? 700 : 400 }}
    >
      {label}
    </text>
  </g>
);

export function HivTestingAlgorithmChart({ result }: { result: string }) {
  // Tests 2 and 3 light up for a positive or an indeterminate result, since both come after a
  // reactive first test. A negative one lights Test 1 and its own box. The lower right box serves
  // two outcomes and changes its label and colour with the result.
  const goesOn = result === 'positive' || result === 'indeterminate';
  const lit = goesOn ? BLUE : undefined;
  return (
    <GraphicCard
      title="HIV testing algorithm"
      hint={result || 'no result'}
      label={`National HIV testing algorithm. Outcome: ${result || 'not recorded'}.`}
      width={560}
      height={122}
      most={640}
      foot="Non-reactive → negative · three reactive → positive · disagreement → indeterminate, repeat in 14 days."
    >
      {[124, 332].map(x => (
        <g key={x}>
          <line x1={x} x2={x === 124 ? 228 : 456} y1={24} y2={24} stroke={GREY} strokeWidth={1.5} />
          <text x={x + 52} y={18} textAnchor="middle">
            reactive
          </text>
        </g>
      ))}
      <line x1={72} x2={72} y1={40} y2={82} stroke={GREY} strokeWidth={1.5} />
      <text x={80} y={65}>
        non-reactive
      </text>
      <line x1={508} x2={508} y1={40} y2={82} stroke={GREY} strokeWidth={1.5} />
      <Box x={20} y={8} label="Test 1" lit={BLUE} />
      <Box x={228} y={8} label="Test 2" lit={lit} />
      <Box x={456} y={8} label="Test 3" lit={lit} />
      <Box x={20} y={82} label="Negative" lit={result === 'negative' ? GREEN : undefined} />
      <Box
        x={456}
        y={82}
        label={result === 'indeterminate' ? 'Indeterminate' : 'Positive'}
        lit={result === 'positive' ? RED : result === 'indeterminate' ? AMBER : undefined}
      />
    </GraphicCard>
  );
}

/**
 * Holds an x and y for each place, not a height alone. The keys must cover those of
 * ANOGENITAL_PLACES for the same part, because the diagram reads them without a check and would
 * throw on a missing one. The prepuce stands left of the midline at 280, so its label runs to the
 * left.
 */
const HEIGHTS: Readonly<Record<ExamPart, Readonly<Record<string, readonly [x: number, y: number]>>>> = {
  male: {
    shaft_penis: [280, 44],
    glans_penis: [280, 20],
    prepuce: [238, 30],
    scrotum: [280, 78],
    perianal: [280, 104],
  },
  female: {
    labia: [280, 34],
    vagina: [280, 56],
    cervix: [280, 20],
    perineum: [280, 80],
    perianal: [280, 104],
  },
};

function anogenitalFindings(part: Fields) {
  const sores = listOf<string>(part.sores_location);
  const warts = listOf<string>(part.warts_location);
  const hasDischarge = Boolean(
    part.urethral_discharge || part.vaginal_discharge || part.cervix === 'discharge',
  );
  // Something ticked without a location would otherwise vanish from the map. With sores ticked and
  // no place chosen, and warts placed on the labia, this yields "Sores", and the text becomes
  // "Sores, place not recorded".
  const unplaced = [part.sores && sores.length === 0 && 'Sores', part.warts && warts.length === 0 && 'Warts']
    .filter(Boolean)
    .join(' and ');
  // Discharge and unplaced findings count as well, so the sentence about no findings never appears
  // next to either of them.
  const hasAny = sores.length + warts.length > 0 || hasDischarge || unplaced !== '';
  return { sores, warts, hasDischarge, hasAny, unplaced: unplaced && `${unplaced}, place not recorded` };
}

/** The parts that hold something, whatever the client's sex: a finding is never hidden. */
export const examinedParts = (exam: Fields): ExamPart[] =>
  (['male', 'female'] as const).filter(part => Object.keys(inside(exam[part])).length > 0);

export function AnogenitalFindingsDiagram({ part, exam }: { part: ExamPart; exam: Fields }) {
  const { sores, warts, hasDischarge, hasAny, unplaced } = anogenitalFindings(inside(exam[part]));
  // The label is built from the full lists, so a place that has both a sore and a wart is named
  // under both.
  const said = [
    sores.length > 0 && `Sores: ${sores.join(', ')}.`,
    warts.length > 0 && `Warts: ${warts.join(', ')}.`,
    hasDischarge && 'Discharge present.',
    unplaced && `${unplaced}.`,
    !hasAny && 'No localised findings recorded.',
  ].filter(Boolean);
  return (
    <GraphicCard
      title="Anogenital findings"
      hint={part}
      label={`Anogenital findings. ${said.join(' ')}`}
      width={560}
      height={130}
      most={640}
      foot={
        <>
          <LegendDot color={RED}>sore / ulcer</LegendDot>
          <LegendDot color={GREEN}>wart</LegendDot>
          <LegendDot color={AMBER}>discharge</LegendDot>
        </>
      }
    >
      <line x1={280} x2={280} y1={10} y2={120} stroke={LINE} />
      {Object.entries(ANOGENITAL_PLACES[part]).map(([key, label]) => {
        const [x, y] = HEIGHTS[part][key]!;
        // A sore takes precedence in the drawing: a place in both lists gets the red dot and the
        // sore wording, since one dot can show one colour.
        const isSore = sores.includes(key);
        const isWart = !isSore && warts.includes(key);
        const isMarked = isSore || isWart;
        const isLeft = x < 280;
        return (
          <g key={key}>
            <circle cx={x} cy={y} r={isMarked ? 7 : 4} fill={isSore ? RED : isWart ? GREEN : GREY} />
            <text
              x={isLeft ? x - 12 : x + 12}
              y={y + 4}
              textAnchor={isLeft ? 'end' : 'start'}
              style={{ fontWeight: isMarked ? 700 : 400 }}
            >
              {label}
              {isSore ? ' · sore' : isWart ? ' · wart' : ''}
            </text>
          </g>
        );
      })}
      {hasDischarge && (
        <g>
          <circle cx={140} cy={60} r={7} fill={AMBER} />
          <text x={126} y={64} textAnchor="end">
            Discharge
          </text>
        </g>
      )}
      {unplaced && (
        <text x={20} y={100} style={{ fontWeight: 700 }}>
          {unplaced}
        </text>
      )}
      {!hasAny && (
        <text x={20} y={64}>
          No localised findings recorded.
        </text>
      )}
    </GraphicCard>
  );
}
