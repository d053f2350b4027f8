import { counted } from '#core/display/counts';
import { formatOpsDateShort, formatOpsTime } from '#core/display/facilityTime';
import { type BedMeal, bedMeal, SERVE_LABELS, type Serve } from '../services/bedMeal';
import type { StatementLine, WardRow } from '../services/cateringRecords';
import { dietLabel } from '../services/cateringWords';
import { fastInWords } from '../services/fasting';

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

/** What the kitchen reads of a tray where it differs from what the ward reads. */
const STANDARD = 'Standard tray';
const TRAYS: Readonly<Partial<Record<Serve, string>>> = { check: 'Check with ward', tray: STANDARD };
const wordOf = (serve: Serve): string => TRAYS[serve] ?? SERVE_LABELS[serve];

const small = (texts: readonly string[]) => texts.join(', ').toLowerCase();

const ORDER: readonly WardBed['serve'][] = ['none', 'safe', 'check', 'unchecked', 'milk', 'special', 'tray'];

function trayOf({ serve, specialDiet, diet }: BedMeal): Pick<WardBed, 'serve' | 'what'> {
  if (serve !== 'tray' || diet === 'normal') return { serve, what: wordOf(serve) };
  return diet === 'special'
    ? { serve: 'special', what: specialDiet || 'Special' }
    : { serve, what: dietLabel(diet) };
}

/**
 * The beds of a ward that get something else than the usual tray, those without any first. What a bed gets is asked of
 * the one function; this only finds what is known of each. `signedOn` is the day of the lines, `withSoft` names light
 * and soft trays as well.
 */
export function bedsOfWard(
  row: Pick<WardRow, 'alerts' | 'fastingBeds' | 'amendments' | 'statement'>,
  lines: readonly StatementLine[],
  {
    zone,
    today,
    signedOn = today,
    withSoft = false,
  }: { zone?: string; today: string; signedOn?: string; withSoft?: boolean },
): WardBed[] {
  const keyOf = (each: { patientId: string; bedLabel: string }) => each.patientId || each.bedLabel;
  const known = new Map<string, { bedLabel: string; patientName: string }>();
  const come = row.amendments.filter(({ line, follows, patientId }) => (line || follows) && patientId);
  const later = `told after the ${isStatementSigned(row.statement.status) ? 'statement' : 'approval'}`;
  for (const each of [...row.fastingBeds, ...row.alerts, ...come, ...lines]) known.set(keyOf(each), each);
  return [...known]
    .map(([key, { bedLabel, patientName }]): WardBed & { isShown: boolean } => {
      const fast = row.fastingBeds.find(each => keyOf(each) === key);
      const alert = row.alerts.find(each => keyOf(each) === key);
      const line = lines.find(each => keyOf(each) === key);
      // What the ward has changed since it signed counts, not what was signed.
      const change = row.amendments.findLast(each => each.patientId && each.patientId === key);
      const hasLeft = change !== undefined && !change.line && !fast && !alert;
      const isNew = fast?.isNew || Boolean(change && !change.acknowledgedAt);
      if (hasLeft && change.follows) {
        const { place, tray } = change.follows;
        return {
          key,
          bed: bedLabel,
          who: patientName,
          isNew,
          isShown: true,
          why: `Take it to ${place}: ${tray}${isNew ? ` · ${later}` : ''}`,
          serve: change.follows.serve === 'safe' ? 'safe' : 'check',
          what: 'Tray follows',
        };
      }
      const eats = change?.line ?? line;
      const served = bedMeal({
        ...eats,
        dateOfBirth: change?.line?.dateOfBirth || line?.dateOfBirth,
        fasting: Boolean(fast) || hasLeft,
        flag: alert?.flag,
        allergens: alert?.allergens,
      });
      const harms = alert && small(alert.allergens);
      // "Pureed only": a tray with a note is no standard tray.
      const note = served.serve === 'none' || hasLeft ? '' : eats?.note;
      const tray = trayOf(served);
      // Whoever can swallow only soft food gets a soft safe meal.
      const isToAsk = ['safe', 'check', 'unchecked'].includes(served.serve);
      const why = [
        isToAsk && served.diet !== 'normal' && dietLabel(served.diet, served.specialDiet),
        note,
        hasLeft && 'Has left the ward',
        fast && fastInWords(fast, zone, today),
        fast && fast.allergies.length > 0 && `${small(fast.allergies)} allergy`,
        served.serve === 'safe' && `No ${harms}${alert?.reaction && `: ${alert.reaction.toLowerCase()}`}`,
        served.serve === 'safe' && alert?.dish && `the menu has ${alert.dish.toLowerCase()}`,
        served.serve === 'check' && `Allergy written as “${alert?.allergies.join(', ')}”: ask the ward`,
        served.serve === 'unchecked' && `${alert?.allergies.join(', ')}: no dish says what it holds`,
        served.serve === 'tray' && line?.recommendedBy && `Recommended by ${line.recommendedBy}`,
        served.serve === 'tray' &&
          !change &&
          signedOn !== today &&
          `statement of ${formatOpsDateShort(signedOn)}`,
        isNew && later,
      ];
      const isOther = tray.serve !== 'tray' || Boolean(note) || (withSoft && tray.what !== STANDARD);
      return {
        key,
        bed: bedLabel,
        who: patientName,
        isNew,
        isShown: isNew || (isOther && !hasLeft),
        why: why.filter(Boolean).join(' · '),
        serve: tray.serve,
        what: note && tray.what === STANDARD ? 'See note' : tray.what,
      };
    })
    .filter(({ isShown }) => isShown)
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
  { alerts, amendments, statement, provisional, approvedTrays, totals, neededTrays = totals.meals }: WardRow,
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
  if (isStatementSigned(statement.status) && (approvedTrays ?? totals.meals) !== totals.meals)
    flags.push({ text: `Approved with ${approvedTrays}`, color: 'urgent' });
  if (!isStatementSigned(statement.status))
    flags.push({ text: 'Not signed', color: provisional ? 'urgent' : 'critical' });
  if (neededTrays !== totals.meals)
    flags.push({ text: `${counted(neededTrays, 'tray')} needed now`, color: 'urgent' });
  if (statement.status === 'paper') flags.push({ text: 'Paper', color: 'neutral' });
  return flags;
}

/**
 * What somebody looks at before a trolley leaves: the changes that nobody in the kitchen has seen. The count of a ward that
 * had not signed when it was approved rests on no list, so there it is every bed without a tray and every safe one, too.
 */
export function toLookAt(
  row: Pick<
    WardRow,
    'amendments' | 'statement' | 'fastingBeds' | 'alerts' | 'totals' | 'approvedTrays' | 'neededTrays'
  >,
  approvedAt = '',
): string[] {
  const { statement, totals, approvedTrays, neededTrays = totals.meals } = row;
  const changes = row.amendments.filter(({ acknowledgedAt }) => !acknowledgedAt);
  const summaries = changes.map(({ summary }) => summary);
  const isSigned = isStatementSigned(statement.status);
  const isLate = approvedTrays !== undefined || Date.parse(statement.signedAt) > Date.parse(approvedAt);
  if (isSigned && !isLate) return summaries;
  const isOther = isSigned && approvedTrays !== undefined && approvedTrays !== totals.meals;
  const isNamed = ({ patientId }: { patientId: string }) =>
    changes.some(each => patientId !== '' && each.patientId === patientId);
  return [
    ...(isOther
      ? [`${counted(approvedTrays, 'tray')} approved; the list that was signed since has ${totals.meals}`]
      : []),
    ...(neededTrays === totals.meals
      ? []
      : [
          `${totals.meals > 0 ? `${counted(totals.meals, 'tray')} by an earlier count` : 'No trays were counted'}; who is there now needs ${neededTrays}`,
        ]),
    ...summaries,
    ...row.fastingBeds
      .filter(each => !isNamed(each))
      .map(({ bedLabel, patientName }) => `${bedLabel} ${patientName}: ${SERVE_LABELS.none}`),
    ...row.alerts
      .filter(each => each.flag === 'clash' && !isNamed(each))
      .map(
        ({ bedLabel, patientName, allergens }) =>
          `${bedLabel} ${patientName}: ${SERVE_LABELS.safe}, no ${small(allergens)}`,
      ),
  ];
}

/** Beds without a tray: an earlier count that stands in knows nothing of whoever fasts by now. */
export const withoutMeal = ({ totals, fastingBeds }: Pick<WardRow, 'totals' | 'fastingBeds'>): number =>
  Math.max(totals.fasting, fastingBeds.length);
