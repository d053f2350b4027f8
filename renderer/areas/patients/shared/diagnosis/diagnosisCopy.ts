import { listen } from '#core/events/windowEvents';
import { asText, type Fields, firstOf, listOf } from '#core/kit/answers';
import { lettersIn } from '#core/kit/words';
import { diagnosisCodes } from '../../services/diagnosisCodes';
import type { DiagnosisHit } from './diagnosisOption';

/** An entry of the copy that this device keeps of the facility's code lists. */
export interface KeptDiagnosis {
  code: string;
  display: string;
  codeSetKey: string | null;
  setName: string | null;
  diagnosisId: string | null;
  printedCode: string | null;
}

interface CopyFacts {
  updatedAt?: number;
  setCount?: number;
  entryCount?: number;
}

const COPY_KEY = 'velto_dx_offline_cache';
const FACTS_KEY = 'velto_dx_offline_meta';
const DAY_MS = 86_400_000;
const PAGE = 500;
const MOST_PER_LIST = 5_000;

export function readStored<T>(key: string): T | undefined {
  try {
    return (JSON.parse(localStorage.getItem(key) ?? 'null') as T) ?? undefined;
  } catch {
    return undefined;
  }
}

export function store(key: string, value: unknown): void {
  try {
    localStorage.setItem(key, JSON.stringify(value));
  } catch {
    // The copy in memory serves until the page closes.
  }
}

let entries: KeptDiagnosis[] | undefined;

function keptEntries(): KeptDiagnosis[] {
  entries ??= readStored<KeptDiagnosis[]>(COPY_KEY);
  return Array.isArray(entries) ? entries : [];
}

const facts = (): CopyFacts => readStored<CopyFacts>(FACTS_KEY) ?? {};

/** A first copy that lacks a list is one too; its age decides only when it is made anew. */
export const hasDiagnosisCopy = (): boolean => Boolean(facts().entryCount);

interface CodeList {
  codeSetId: string;
  codeSetKey: string;
  name: string;
}

const text = (value: unknown) => asText(value) || null;

async function readList({ codeSetId, codeSetKey, name }: CodeList): Promise<KeptDiagnosis[]> {
  const found: KeptDiagnosis[] = [];
  for (let page = 1; found.length < MOST_PER_LIST; page++) {
    const rows = await diagnosisCodes.listEntries(codeSetId, { page, limit: PAGE });
    for (const row of rows) {
      found.push({
        code: asText(row.code),
        display: asText(firstOf(row.display, row.name)),
        codeSetKey: codeSetKey || null,
        setName: name || null,
        diagnosisId: text(row.id),
        printedCode: text(firstOf(row.printedCode, row.code)),
      });
    }
    if (rows.length < PAGE) break;
  }
  return found.slice(0, MOST_PER_LIST);
}

async function refresh(): Promise<void> {
  const { sets } = await diagnosisCodes.getEffectiveSettings();
  const lists = listOf<Fields>(sets)
    .filter(set => set.isEnabled && set.showInPicker && set.codeSetId)
    .map(set => ({
      codeSetId: asText(set.codeSetId),
      codeSetKey: asText(set.codeSetKey),
      name: asText(set.name),
    }));
  const read = await Promise.allSettled(lists.map(readList));
  const before = keptEntries();
  // A list that broke off keeps its former entries: half a list would hide the other half for a day.
  entries = read.flatMap((result, place) =>
    result.status === 'fulfilled'
      ? result.value
      : before.filter(entry => entry.codeSetKey === (lists[place]?.codeSetKey || null)),
  );
  store(COPY_KEY, entries);
  const complete = read.every(result => result.status === 'fulfilled');
  const updatedAt = complete ? Date.now() : facts().updatedAt;
  store(FACTS_KEY, { updatedAt, setCount: lists.length, entryCount: entries.length });
}

let refreshing: Promise<void> | undefined;

/** Copies the facility's code lists to this device. Without the server the former copy stays. */
export function refreshDiagnosisOfflineCache(): Promise<void> {
  refreshing ??= refresh()
    .catch(() => {})
    .finally(() => {
      refreshing = undefined;
    });
  return refreshing;
}

let users = 0;
let stop: (() => void) | undefined;

/** Keeps the copy fresh while any diagnosis field is shown; returns the end of it. */
export function keepDiagnosisCopyFresh(): () => void {
  users += 1;
  if (users === 1) {
    const { updatedAt } = facts();
    if (!updatedAt || Date.now() - updatedAt > DAY_MS) refreshDiagnosisOfflineCache();
    const timer = setInterval(refreshDiagnosisOfflineCache, DAY_MS);
    const stopListening = listen('velto:features-version', refreshDiagnosisOfflineCache);
    stop = () => {
      clearInterval(timer);
      stopListening();
    };
  }
  return () => {
    users -= 1;
    if (users === 0) stop?.();
  };
}

const joined = (value: string) => lettersIn(value).replaceAll(' ', '');

/** How well an entry answers a search; below zero not at all. Codes count with and without their dots. */
export function scoreDiagnosisEntry(entry: Pick<KeptDiagnosis, 'code' | 'display'>, term: string): number {
  const code = joined(entry.code);
  const display = lettersIn(entry.display);
  if (code && joined(term) === code) return 100;
  if (code && joined(term) && code.startsWith(joined(term))) return 50;
  let score = 0;
  for (const token of lettersIn(term).split(' ')) {
    if (token === code) return 100;
    const startsCode = code.startsWith(token);
    if (startsCode) score += 50;
    if (display.startsWith(token)) score += 30;
    else if (display.includes(token)) score += 10;
    else if (!startsCode) return -1;
  }
  return score;
}

export function searchDiagnosisOfflineCache(term: string, limit = 10): DiagnosisHit[] {
  if (!lettersIn(term)) return [];
  return keptEntries()
    .map(entry => ({ entry, score: scoreDiagnosisEntry(entry, term) }))
    .filter(({ score }) => score >= 0)
    .sort((a, b) => b.score - a.score)
    .slice(0, limit)
    .map(({ entry }) => ({ display: entry.display, codes: [entry] }));
}
