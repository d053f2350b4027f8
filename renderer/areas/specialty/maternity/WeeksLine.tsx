import type { Gestation } from '#core/clinical/pregnancy';
import { isRaisedPressure } from '#core/clinical/pregnancy';
import { formatOpsDayMonth } from '#core/display/facilityTime';
import type { PregnancyRecord } from './maternityRecords';
import { plannedContacts, weeksOf } from './maternityRules';
import './maternity.css';

const FROM = 4;
const TO = 43;
const x = (week: number) => 20 + ((Math.min(TO, Math.max(FROM, week)) - FROM) / (TO - FROM)) * 1060;
/** Two texts that stand nearer cover each other. */
const APART = 52;

const TRIMESTERS = [
  [13, 'Second trimester'],
  [28, 'Third trimester'],
] as const;

/** Above the line the planned contacts, under it when she came, with her pressure. */
export function WeeksLine({ of: pregnancy, now }: { of: PregnancyRecord; now: Gestation }) {
  const week = now.weeks + now.days / 7;
  const visits = pregnancy.ancVisits.flatMap(visit => {
    const weeks = weeksOf(visit, pregnancy);
    return weeks === undefined ? [] : [{ ...visit, gestationalAgeWeeks: weeks, at: x(weeks + 0.4) }];
  });
  const contacts = plannedContacts(visits, now.weeks, pregnancy.nextContact?.week);
  // The newest are named first; those that have no room left stand in the table.
  const taken: number[] = [];
  const named = visits
    .toSorted((a, b) => b.at - a.at)
    .filter(({ at }) => {
      const isFree = taken.every(other => Math.abs(other - at) >= APART);
      if (isFree) taken.push(at);
      return isFree;
    });
  // Her newest pressure matters more than a word: where the line changes its colour is today.
  const hasRoom = taken.every(at => Math.abs(at - x(week)) >= APART);
  const done = contacts.filter(({ state }) => state === 'done').length;
  const due = contacts.find(({ state }) => state === 'due');
  return (
    <svg
      className="pg-weeks"
      viewBox="0 0 1100 104"
      role="img"
      aria-label={`${done} of ${contacts.length} contacts done.${due ? ` The contact of week ${due.week} is due.` : ''}`}
    >
      <rect className="pg-lived" x={x(FROM)} y={43} width={x(week) - x(FROM)} height={8} rx={4} />
      <rect className="pg-ahead" x={x(week)} y={43} width={x(TO) - x(week)} height={8} rx={4} />
      {TRIMESTERS.map(([begins, label]) => (
        <g key={begins}>
          <path className="pg-band" d={`M${x(begins)} 4V98`} />
          <text x={x(begins) + 6} y={12}>
            {label}
          </text>
        </g>
      ))}
      {contacts.map(({ week: planned, state }, index) => (
        <g key={planned} data-state={state}>
          <circle cx={x(planned)} cy={47} r={11} />
          <text className="pg-number" x={x(planned)} y={51} textAnchor="middle">
            {state === 'done' ? '✓' : state === 'missed' ? '–' : index + 1}
          </text>
          <text className="pg-week" x={x(planned)} y={30} textAnchor="middle">
            {planned} w
          </text>
        </g>
      ))}
      {visits.map(({ _id, visitDate, at }) => (
        <path key={_id || visitDate} className="pg-came" d={`M${at} 51V64`} />
      ))}
      {named.map(({ _id, visitDate, at, systolic, diastolic }) => (
        <g key={_id || visitDate}>
          <text
            className="pg-visit"
            data-raised={isRaisedPressure(systolic, diastolic) || undefined}
            x={at}
            y={78}
            textAnchor="middle"
          >
            {systolic && diastolic ? `${systolic}/${diastolic}` : 'came'}
          </text>
          <text x={at} y={93} textAnchor="middle">
            {formatOpsDayMonth(visitDate)}
          </text>
        </g>
      ))}
      <path className="pg-came" d={`M${x(week)} 58V64`} />
      {hasRoom && (
        <text className="pg-visit" x={x(week)} y={78} textAnchor="middle">
          Today
        </text>
      )}
    </svg>
  );
}
