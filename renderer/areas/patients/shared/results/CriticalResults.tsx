import { Text } from '@mantine/core';
import type { CriticalResult, CriticalResults } from '#areas/laboratory/services/criticalResults';
import { findingInShort, warningsIn } from '#core/clinical/patientWarnings';
import { asText } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import type { LoadedState } from '#ui/data/useLoaded';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';
import './critical-results.css';

const SHORT = 40;

/** A picture's findings may be long: then its name alone is the alarm. */
export const criticalInShort = ({ name, value, isPreliminary }: CriticalResult) =>
  [value.length > SHORT ? name : `${name} ${value}`.trim(), isPreliminary && 'preliminary']
    .filter(Boolean)
    .join(' · ');

const missingText = ({ missing }: CriticalResults) =>
  missing.length > 0
    ? `Critical results: ${new Intl.ListFormat('en').format(missing)} could not be asked`
    : '';

/** What the list knew from which the patient was opened, but for what their warnings say. */
function foundBefore({ criticalFindings, warnings }: IdentifiedPatient): string[] {
  const told = warningsIn(warnings).flatMap(({ kind, text }) => (kind === 'result' ? [] : [text]));
  return (Array.isArray(criticalFindings) ? criticalFindings.map(asText) : [])
    .filter(text => text && !told.includes(text))
    .map(findingInShort);
}

interface CriticalResultTagsProps {
  from: LoadedState<CriticalResults>;
  /** As they were opened: what a list has said of them stays in sight until the results have come. */
  of?: IdentifiedPatient;
}

/** In the patient's bar: what somebody has to act on now. */
export function CriticalResultTags({ from, of = {} }: CriticalResultTagsProps) {
  const { data, error } = from;
  const found = data ? data.open.map(criticalInShort) : foundBefore(of);
  const trouble = data ? missingText(data) : error ? 'Critical results could not be loaded' : '';
  if (found.length === 0 && !trouble) return null;
  return (
    <div className="pt-criticals">
      {found.length > 0 && (
        <ul aria-label="Critical results">
          {found.map((text, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: one result may hold several values
            <li key={at}>
              <Tag color="critical">{text}</Tag>
            </li>
          ))}
        </ul>
      )}
      {trouble && (
        <Text span size="xs" c="dimmed">
          {trouble}
        </Text>
      )}
    </div>
  );
}

/** The same in full, above the results that were reported. */
export const CriticalResultList = ({ results }: { results: readonly CriticalResult[] }) => (
  <ul className="pt-critical-list" aria-label="Critical, nobody has taken note">
    {results.map(({ name, value, referenceRange, resultedAt, isPreliminary }, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the same
      <li key={at}>
        <span>
          {name} <b>{value}</b>
        </span>
        <Tag color="critical">{isPreliminary ? 'Critical · preliminary' : 'Critical'}</Tag>
        <small>
          {[referenceRange && `Range ${referenceRange}`, formatDateTime(resultedAt, 'short', '')]
            .filter(Boolean)
            .join(' · ')}
        </small>
      </li>
    ))}
  </ul>
);
