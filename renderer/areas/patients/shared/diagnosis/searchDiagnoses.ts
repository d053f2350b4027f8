import { listOf } from '#core/kit/answers';
import { diagnosisCodes } from '../../services/diagnosisCodes';
import { hasDiagnosisCopy, readStored, searchDiagnosisOfflineCache, store } from './diagnosisCopy';
import { catalogueHit, type DiagnosisHit, type DiagnosisOption, toDiagnosisOption } from './diagnosisOption';

export interface FoundDiagnoses {
  options: DiagnosisOption[];
  /** The server could not be asked: there may be more than this device knows. */
  offline: boolean;
}

export const OFFLINE_NOTE = 'Offline — showing cached results. Type freely or reconnect for the full list.';

const ANSWERS_KEY = 'velto_diagnosis_search_cache';
const MOST_TERMS = 50;

const optionsOf = (hits: readonly DiagnosisHit[]) =>
  hits.map(toDiagnosisOption).filter(option => option.label);

const answers = () => readStored<Record<string, DiagnosisOption[]>>(ANSWERS_KEY) ?? {};

function keepAnswer(term: string, options: DiagnosisOption[]): void {
  // Last in, so that the first one is the oldest.
  const { [term]: _former, ...others } = answers();
  const terms = Object.entries(others).slice(-(MOST_TERMS - 1));
  store(ANSWERS_KEY, Object.fromEntries([...terms, [term, options]]));
}

/** The facility's code lists first; where they know nothing, the general catalogue. */
async function askServer(text: string, limit: number, signal?: AbortSignal): Promise<DiagnosisOption[]> {
  let failure: unknown;
  const coded = await diagnosisCodes.searchDiagnosisCodes(text, limit, signal).catch(error => {
    failure = error;
    return [];
  });
  const options = optionsOf(listOf<DiagnosisHit>(coded));
  if (options.length > 0) return options;
  try {
    const known = await diagnosisCodes.getDiagnosisSuggestions(text, limit, signal);
    return optionsOf(listOf(known, 'diagnoses').map(catalogueHit));
  } catch (error) {
    // The lists answered that they have none; that the catalogue is away does not change it.
    if (failure) throw error;
    return [];
  }
}

/** Finds coded diagnoses; without the server among the earlier answers, then in the copy of the lists. */
export async function searchDiagnoses(
  typed: string,
  { limit = 10, signal }: { limit?: number; signal?: AbortSignal } = {},
): Promise<FoundDiagnoses> {
  const text = typed.trim();
  const term = text.toLowerCase();
  try {
    const options = await askServer(text, limit, signal);
    if (options.length > 0) keepAnswer(term, options);
    return { options, offline: false };
  } catch (error) {
    if (signal?.aborted) throw error;
    const earlier = answers()[term];
    if (earlier?.length) return { options: earlier, offline: true };
    const hits = hasDiagnosisCopy() ? searchDiagnosisOfflineCache(text, limit) : [];
    return { options: optionsOf(hits), offline: true };
  }
}
