import { useEffect, useState } from 'react';
import { useSearch } from '#ui/inputs/useSearch';
import { keepDiagnosisCopyFresh } from './diagnosisCopy';
import type { DiagnosisOption } from './diagnosisOption';
import { searchDiagnoses } from './searchDiagnoses';

/** Searches diagnoses while a person types; `offline` says that only this device was asked. */
export function useDiagnosisSearch(typed: string, limit?: number) {
  const [offline, setOffline] = useState(false);
  useEffect(keepDiagnosisCopyFresh, []);
  const found = useSearch<DiagnosisOption>(typed, async (text, signal) => {
    const answer = await searchDiagnoses(text, { limit, signal });
    if (!signal.aborted) setOffline(answer.offline);
    return answer.options;
  });
  return { ...found, offline: offline && typed.trim().length >= 2 };
}
