/*
 * Searches diagnoses in two sources, one after the other, and offers the hits in a `RecordSearch`.
 * Both answers pass through `readHit`, so the field sees one shape whichever source replied. The
 * catalogue is asked only when the code lists gave nothing usable.
 */
import { Badge, Group, Text } from '@mantine/core';
import { apiClient } from '#core/http/apiClient';
import { asText, type Fields, firstOf, isRecord, listOf } from '#core/kit/answers';
import { RecordSearch, type RecordSearchProps } from './RecordSearch';

export interface FoundDiagnosis {
  id: string;
  /** The diagnosis in words. */
  label: string;
  /** Its code in the facility's code list. */
  code: string;
}

type DiagnosisSearchProps = Partial<Omit<RecordSearchProps<FoundDiagnosis>, 'value' | 'onChange'>> &
  Pick<RecordSearchProps<FoundDiagnosis>, 'value' | 'onChange'>;

function readHit(hit: Fields): FoundDiagnosis {
  // A hit may hold its codes in a list or be flat. Only the first entry of a list counts; a flat
  // hit stands in for its own entry, so the lookups below serve both.
  const first = Array.isArray(hit.codes) && isRecord(hit.codes[0]) ? hit.codes[0] : hit;
  const label = firstOf(hit.display, first.display, hit.name, hit.diagnosisName, hit.label);
  const code = firstOf(first.code, hit.icdCode);
  return {
    id: asText(firstOf(first.diagnosisId, hit._id, hit.id, code)),
    label: asText(label).trim(),
    code: asText(code),
  };
}

/** The facility's code lists first; where they know nothing, the general catalogue. */
export async function searchDiagnoses(text: string, signal?: AbortSignal): Promise<FoundDiagnosis[]> {
  const online = { noOffline: true, signal };
  // Hits without words are dropped, as there would be nothing to show. If that empties the first
  // answer, the catalogue is asked too.
  const read = (answer: unknown) =>
    listOf(answer, 'diagnoses')
      .map(readHit)
      .filter(found => found.label);
  // A failed request counts as no hits here, so the second source still gets its turn. A failure
  // of that one reaches the caller.
  const coded = await apiClient
    .get('/diagnosis-codes/search', { q: text, limit: 10 }, online)
    .then(read, () => []);
  if (coded.length > 0) return coded;
  return read(await apiClient.get('/clinical-master-data/diagnoses', { search: text, limit: 10 }, online));
}

/** Chooses a coded diagnosis by its words or its code. */
export function DiagnosisSearch(props: DiagnosisSearchProps) {
  // The caller's props are spread last and so replace any default. A diagnosis without an id is
  // keyed by its label.
  return (
    <RecordSearch
      what="diagnoses"
      placeholder="Diagnosis or ICD-10 code"
      search={searchDiagnoses}
      itemKey={diagnosis => diagnosis.id || diagnosis.label}
      itemName={({ label, code }) => (code ? `${label} (${code})` : label)}
      drawItem={({ label, code }) => (
        <Group justify="space-between" wrap="nowrap">
          <Text size="sm">{label}</Text>
          {code && <Badge color="gray">{code}</Badge>}
        </Group>
      )}
      {...props}
    />
  );
}
