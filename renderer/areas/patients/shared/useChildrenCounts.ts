/*
 * Counts a facility's children for a row of cards. The hook loads three tab counts side by side
 * through useLoaded and reduces them to one ChildrenCounts, which childrenCountCards turns into
 * labelled values. A failed load gives null instead of zeros.
 */
import { asNumber, type Fields, isRecord } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { patientService } from '../services/patientService';

export interface ChildrenCounts {
  total: number;
  bornHere: number;
  external: number;
  needsAttention: number;
}

/**
 * Goes down through nested `data` until there is none: { data: { data: { all: 5 } } } gives { all:
 * 5 }. An answer that is no record gives {}, whose counts then read as 0.
 */
function countsOf(answer: unknown): Fields {
  let inner = answer;
  while (isRecord(inner) && isRecord(inner.data)) inner = inner.data;
  return isRecord(inner) ? inner : {};
}

const number = (value: unknown) => asNumber(value) ?? 0;

async function loadChildrenCounts(signal?: AbortSignal): Promise<ChildrenCounts> {
  // The answers come back in the order of the list. If one request fails, the whole load fails, so
  // no card shows a partial count.
  const [all, infants, children] = await Promise.all(
    ['child,infant', 'infant', 'child'].map(async patientType =>
      countsOf(await patientService.getTabCounts({ patientType }, signal)),
    ),
  );
  // The total is the answer to its own request, not the sum of the other two. With 2 critical and
  // 3 warning, needsAttention is 5.
  return {
    total: number(all?.all),
    bornHere: number(infants?.all),
    external: number(children?.all),
    needsAttention: number(all?.critical) + number(all?.warning),
  };
}

/** How many children this facility cares for; null while unknown and when it could not be found out. */
export function useChildrenCounts({ enabled = true }: { enabled?: boolean } = {}): {
  counts: ChildrenCounts | null;
  loading: boolean;
} {
  const state = useLoaded({
    load: loadChildrenCounts,
    when: enabled,
    changes: ['patients', 'encounters'],
  });
  // An error hides data that was loaded before it.
  return { counts: (!state.error && state.data) || null, loading: state.loading || state.refreshing };
}

export function childrenCountCards(counts: ChildrenCounts, vaccinationsDue?: number | null) {
  const cards = [
    { key: 'total', label: 'Total Children', value: counts.total },
    { key: 'bornHere', label: 'Born Here', value: counts.bornHere },
    { key: 'external', label: 'External', value: counts.external },
    { key: 'attention', label: 'Needs Attention', value: counts.needsAttention },
  ];
  // A count of 0 still gets its card; only an unknown one is left out.
  if (vaccinationsDue !== undefined && vaccinationsDue !== null)
    cards.push({ key: 'vaccinations', label: 'Vaccinations Due', value: vaccinationsDue });
  return cards;
}
