import { formatOpsDay, formatOpsTime } from '#core/display/facilityTime';
import { type BedMeal, bedMeal, SERVE_LABELS, type Serve } from '../services/bedMeal';
import type { FastingBed, StatementLine, WardRow } from '../services/cateringRecords';

export interface WardBed {
  key: string;
  bed: string;
  who: string;
  serve: Serve | 'special';
  /** What the tray is. */
  what: string;
  why: string;
  /** Changed since the ward signed, and nobody in the kitchen has said so yet. */
  isNew: boolean;
}

const small = (texts: readonly string[]) => texts.join(', ').toLowerCase();

/** "Fasting since 06:00, theatre 14:00": a day is named where it is not the same. */
export function fastInWords(
  fast: Pick<FastingBed, 'fastingFrom' | 'fastingUntil' | 'fastingUntilMode' | 'fastingReason' | 'theatreAt'>,
  zone: string | undefined,
  today: string,
): string {
  const moment = (text: string) => {
    const time = formatOpsTime(text, zone);
    const day = formatOpsDay(text, zone);
    return day === formatOpsDay(`${today}T12:00:00Z`, 'UTC') ? time : `${day} ${time}`;
  };
  const { fastingFrom, fastingUntil, fastingUntilMode, fastingReason, theatreAt } = fast;
  const parts = [fastingFrom ? `Fasting since ${moment(fastingFrom)}` : 'Fasting'];
  if (theatreAt && fastingUntilMode !== 'open' && !fastingUntil) parts.push(`theatre ${moment(theatreAt)}`);
  else if (fastingUntil) parts.push(`until ${moment(fastingUntil)}`);
  else if (fastingReason) parts.push(fastingReason.charAt(0).toLowerCase() + fastingReason.slice(1));
  if (!fastingUntil && fastingUntilMode === 'open') parts.push('until a nurse restarts the diet');
  return parts.join(', ');
}

const ORDER: readonly WardBed['serve'][] = ['none', 'safe', 'check', 'unchecked', 'special', 'tray'];

const trayOf = ({ serve, specialDiet, diet }: BedMeal): Pick<WardBed, 'serve' | 'what'> =>
  serve === 'tray' && diet === 'special'
    ? { serve: 'special', what: specialDiet || 'Special' }
    : { serve, what: SERVE_LABELS[serve] };

/**
 * The beds of a ward that get something else than the usual tray, those without any first. What a bed gets is asked of
 * the one function; this only finds what is known of each.
 */
export function bedsOfWard(
  row: Pick<WardRow, 'alerts' | 'fastingBeds' | 'amendments'>,
  lines: readonly StatementLine[],
  { zone, today }: { zone?: string; today: string },
): WardBed[] {
  const keyOf = (each: { patientId: string; bedLabel: string }) => each.patientId || each.bedLabel;
  const known = new Map<string, { bedLabel: string; patientName: string }>();
  for (const each of [...row.fastingBeds, ...row.alerts, ...lines]) known.set(keyOf(each), each);
  return [...known]
    .map(([key, { bedLabel, patientName }]): WardBed & { diet: string } => {
      const fast = row.fastingBeds.find(each => keyOf(each) === key);
      const alert = row.alerts.find(each => keyOf(each) === key);
      const line = lines.find(each => keyOf(each) === key);
      // What the ward has changed since it signed counts, not what was signed.
      const change = row.amendments.findLast(each => each.patientId && each.patientId === key);
      const eats = change?.line ?? line;
      const served = bedMeal({
        ...eats,
        fasting: Boolean(fast),
        flag: alert?.flag,
        allergens: alert?.allergens,
      });
      const isNew = fast?.isNew || Boolean(change && !change.acknowledgedAt);
      const harms = alert && small(alert.allergens);
      const why = [
        fast && fastInWords(fast, zone, today),
        fast && fast.allergies.length > 0 && `${small(fast.allergies)} allergy`,
        served.serve === 'safe' && `No ${harms}${alert?.reaction && `: ${alert.reaction.toLowerCase()}`}`,
        served.serve === 'safe' && alert?.dish && `the menu has ${alert.dish.toLowerCase()}`,
        served.serve === 'check' && `Allergy written as “${alert?.allergies.join(', ')}”: ask the ward`,
        served.serve === 'unchecked' && `${alert?.allergies.join(', ')}: no dish says what it holds`,
        served.serve === 'tray' && line?.recommendedBy,
        isNew && 'told after the statement',
      ];
      return {
        ...{
          key,
          bed: bedLabel,
          who: patientName,
          isNew,
          diet: served.diet,
          why: why.filter(Boolean).join(' · '),
        },
        ...trayOf(served),
      };
    })
    .filter(({ serve, isNew }) => serve !== 'tray' || isNew)
    .sort(
      (a, b) =>
        ORDER.indexOf(a.serve) - ORDER.indexOf(b.serve) ||
        a.bed.localeCompare(b.bed, 'en', { numeric: true }),
    );
}

export type Stage = 'delivered' | 'on_the_way' | 'to_dispatch' | 'waiting_approval';

/** How far a ward's trolley has come. */
export function stageOf({ delivery }: Pick<WardRow, 'delivery'>, isApproved: boolean): Stage {
  if (delivery.receivedAt) return 'delivered';
  if (delivery.dispatchedAt) return 'on_the_way';
  return isApproved ? 'to_dispatch' : 'waiting_approval';
}

export const isStatementSigned = (status: string): boolean => status === 'signed' || status === 'paper';

export interface WardFlag {
  text: string;
  color: string;
}

/** Everything that somebody has to know of a ward: an allergy hides no fast that began after the count. */
export function flagsOf(
  { alerts, amendments, statement, provisional }: WardRow,
  zone: string | undefined,
): WardFlag[] {
  const flags: WardFlag[] = [];
  const clashes = alerts.filter(({ flag }) => flag === 'clash');
  const [first] = clashes;
  if (first) {
    const what = [...new Set(clashes.flatMap(({ allergens }) => allergens))].join(', ');
    flags.push({ text: `${what} allergy, ${clashes.length}`, color: 'critical' });
  }
  const unclear = alerts.length - clashes.length;
  if (unclear > 0)
    flags.push({ text: unclear > 1 ? `Check allergy, ${unclear}` : 'Check allergy', color: 'urgent' });
  const change = amendments.find(({ acknowledgedAt }) => !acknowledgedAt);
  if (change) flags.push({ text: `Amended ${formatOpsTime(change.createdAt, zone)}`, color: 'info' });
  if (!isStatementSigned(statement.status))
    flags.push({ text: 'Not signed', color: provisional ? 'urgent' : 'critical' });
  if (statement.status === 'paper') flags.push({ text: 'Paper', color: 'neutral' });
  return flags;
}

/** Changes that nobody in the kitchen has seen: a trolley does not leave before somebody has. */
export const openChanges = ({ amendments }: Pick<WardRow, 'amendments'>) =>
  amendments.filter(({ acknowledgedAt }) => !acknowledgedAt);

/** Beds without a tray: an earlier count that stands in knows nothing of whoever fasts by now. */
export const withoutMeal = ({ totals, fastingBeds }: Pick<WardRow, 'totals' | 'fastingBeds'>): number =>
  Math.max(totals.fasting, fastingBeds.length);
