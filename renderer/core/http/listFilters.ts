import { patientOf } from '#core/cache/collections';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { endOfDay, parseMoment, toIsoDay } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { plainText } from '#core/kit/words';
import { looksLikeId } from '#core/offline/localIds';

const words = (text: string) => new Set(text.split(' '));

/** They say which part of a list is sent and how, not what belongs to it. */
const CONTROLS = words(
  'page limit pageSize perPage offset skip sort sortBy orderBy order sortOrder sortDir tz fields populate include facilityId x-facility-id',
);
/** "includeDisabled" asks for more than the list holds anyhow. */
const WIDENS = /^include[A-Z]/;
const SEARCHES = words('search q query');
const DAYS = words('date day');
const STARTS = words('from startDate dateFrom fromDate');
const ENDS = words('to endDate dateTo toDate');
/** A record that was just made says nothing about them, or nothing yet: it is open, whatever that is called. */
const STATES = words('status state isActive active');
const ENDED =
  /^false$|^(un|in)active|cancel|clos|complet|discharg|reject|refus|archiv|delet|deceas|resolv|expir|finish|ended|done|paid/;
const WHEN = [
  'date',
  'scheduledDate',
  'startTime',
  'recordedAt',
  'performedAt',
  'administeredAt',
  'requestedAt',
  'createdAt',
  '_createdAt',
];
/** Identifiers that people read and type. */
const NUMBERS = words('patientId veltoId');

function isFound(record: Fields, search: string): boolean {
  const isText = (name: string) => NUMBERS.has(name) || !/^_|Id$|At$|^id$/.test(name);
  const texts = Object.keys(record).filter(isText);
  return holdsTyped(texts.map(name => asText(record[name])).join(' '), search);
}

function holds(field: unknown, wanted: readonly string[]): boolean {
  if (Array.isArray(field)) return field.some(each => holds(each, wanted));
  return wanted.includes(plainText(isRecord(field) ? idOf(field) : field));
}

/** Whether a record names another one in any of its fields. */
export const mentions = (record: Fields, id: string): boolean =>
  Object.values(record).some(field => holds(field, [plainText(id)]));

function isInTime(record: Fields, name: string, limit: string): boolean {
  const moment = parseMoment(firstOf(...WHEN.map(field => asText(record[field]))));
  if (!moment) return false;
  if (DAYS.has(name)) return toIsoDay(moment) === limit.slice(0, 10);
  const start = parseMoment(limit);
  const end = limit.length === 10 ? endOfDay(limit) : start;
  return STARTS.has(name) ? !start || moment >= start : !end || moment <= end;
}

/** Whether a record is what one filter of a list asks for. One that it cannot answer keeps it out. */
export function fitsFilter(record: Fields, name: string, value: unknown): boolean {
  const wanted = (Array.isArray(value) ? value : asText(value).split(',')).map(plainText);
  if (CONTROLS.has(name) || WIDENS.test(name) || wanted.includes('all')) return true;
  if (SEARCHES.has(name)) return isFound(record, asText(value));
  if (name === 'patientId') return wanted.includes(plainText(patientOf(record)));
  if (DAYS.has(name) || STARTS.has(name) || ENDS.has(name)) return isInTime(record, name, asText(value));
  if (record[name] !== undefined) return holds(record[name], wanted);
  if (STATES.has(name)) return wanted.some(state => !ENDED.test(state));
  // "doctorId" may be the record's "providerId": an identifier is nobody else's.
  return wanted.some(id => looksLikeId(id) && mentions(record, id));
}

export const fitsAll = (record: Fields, filters: Fields): boolean =>
  Object.entries(filters).every(([name, value]) => fitsFilter(record, name, value));
