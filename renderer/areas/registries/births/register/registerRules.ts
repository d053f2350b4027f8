import { readAllPages } from '#core/kit/allPages';
import { dateOnly, parseMoment, timeNow } from '#core/kit/dates';
import type { RegisterQuery } from '#ui/table/useRegister';
import type { Birth } from '../../services/birth';
import { BIRTH_CONDITION_FILTERS, type BirthPage } from '../../services/birthRegister';
import { registryService } from '../../services/registryService';

export interface BirthFilters {
  condition: string;
  /** "DAILY" … */
  period: string;
  /** "mine", for nurses. */
  scope: string;
  gender: string;
  deliveryMode: string;
  from: string;
  to: string;
  /** Who did not do well: the highest score after five minutes, else after one. */
  maxApgar: number | '';
}

export const ALL_BIRTHS: BirthFilters = {
  condition: '',
  period: '',
  scope: '',
  gender: '',
  deliveryMode: '',
  from: '',
  to: '',
  maxApgar: '',
};

type OwnFilters = Partial<Omit<BirthFilters, 'period' | 'scope'>>;

const isOfMode = (mode: string, wanted: string): boolean =>
  wanted.endsWith('_any') ? mode.startsWith(wanted.slice(0, -4)) : mode === wanted;

export function conditionOf(birth: Birth): string {
  if (birth.isStillbirth) return 'stillbirth';
  // One that waits here is admitted with its registration.
  if (birth.nicuAdmissionId || (birth.raw._isLocal && birth.raw.nicuAdmission)) return 'nicu';
  return ['observation', 'discharged'].includes(birth.status) ? birth.status : 'stable';
}

/** What the server does not filter by. */
export function fitsFilters(birth: Birth, filters: OwnFilters): boolean {
  const { condition, gender, deliveryMode, from, to, maxApgar } = filters;
  const day = dateOnly(birth.bornAt);
  const score = birth.apgar5 ?? birth.apgar1;
  return (
    (!condition || conditionOf(birth) === condition) &&
    (!gender || birth.gender === gender) &&
    (!deliveryMode || isOfMode(birth.deliveryMode, deliveryMode)) &&
    (!from || (day !== '' && day >= from)) &&
    (!to || (day !== '' && day <= to)) &&
    (maxApgar === undefined || maxApgar === '' || (score !== undefined && score <= maxApgar))
  );
}

/**
 * One page of the register. What the server cannot filter by is filtered here, over all that it has for the period: a page
 * of which some rows are left out would hide the others.
 */
export async function loadRegister(
  { page, limit, search, period, scope, condition, ...own }: RegisterQuery<BirthFilters>,
  signal?: AbortSignal,
): Promise<BirthPage> {
  const isSent = !condition || BIRTH_CONDITION_FILTERS.includes(condition);
  const asked = { search, period, scope, condition: isSent ? condition : undefined };
  const here = { ...own, condition: isSent ? undefined : condition };
  if (Object.values(here).every(value => value === undefined || value === ''))
    return registryService.listAllBirths({ ...asked, page, limit }, signal);
  const all = await readAllPages<Birth>((number, many) =>
    registryService.listAllBirths({ ...asked, page: number, limit: many }, signal),
  );
  const rows = all.rows.filter(birth => fitsFilters(birth, here));
  return { rows: rows.slice((page - 1) * limit, page * limit), total: rows.length };
}

/** "8 / 9"; a score that nobody gave is a dash. */
export const apgarText = ({ apgar1, apgar5 }: Pick<Birth, 'apgar1' | 'apgar5'>): string =>
  apgar1 === undefined && apgar5 === undefined ? '' : `${apgar1 ?? '–'} / ${apgar5 ?? '–'}`;

const DAY = 86_400_000;

/** Low after five minutes: it is scored once more at ten. On the next day nobody can any more. */
export const needsReassessment = ({ apgar5, needsApgarAgain, bornAt }: Birth): boolean => {
  const isPast = timeNow().getTime() - (parseMoment(bornAt)?.getTime() ?? Infinity) > DAY;
  return !isPast && (apgar5 === undefined ? needsApgarAgain : apgar5 < 7);
};
