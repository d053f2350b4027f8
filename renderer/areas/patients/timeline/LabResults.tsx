import { isCriticalFlag } from '#areas/laboratory/services/labResult';
import { formatDateTime } from '#core/kit/dates';
import type { HistoryResult } from '../services/historyResult';
import { criticalCallText, resultFlag, resultValue } from '../shared/results/resultTexts';
import { GrowingList } from './HistoryLists';

/** Laboratory results with what they mean; a critical one cannot be overlooked. */
export const LabResults = ({ rows }: { rows: readonly HistoryResult[] }) => (
  <GrowingList rows={rows} label="Laboratory results">
    {(result, at) => <Result of={result} isFirst={at === 0} />}
  </GrowingList>
);

function Result({ of: result, isFirst }: { of: HistoryResult; isFirst: boolean }) {
  const { value, flag, referenceRange, diagnosis, sections, testedBy } = result;
  const isCritical = isCriticalFlag(flag);
  return (
    <div className="vh-result" data-critical={isCritical || undefined} data-first={isFirst || undefined}>
      <p className="vh-result-line">
        <span>
          <b>{result.testName || 'Lab Test'}</b>
          {value && (
            <>
              {' : '}
              {resultValue(result)} {referenceRange && <small>(ref {referenceRange})</small>}
            </>
          )}
        </span>
        <small>{formatDateTime(result.resultedAt, 'short', '')}</small>
        {value && flag && <resultFlag.Badge of={flag} />}
      </p>
      {isCritical && (
        <p className="vh-critical">
          <span aria-hidden>⚠</span> <b>Critical value.</b> {criticalCallText(result)}
        </p>
      )}
      {diagnosis && (
        <p>
          Primary Diagnosis: <b>{diagnosis}</b>
        </p>
      )}
      {sections.map(({ title, lines }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a result never changes while it is read
        <div key={at}>
          {title && <h5>{title}</h5>}
          {lines.map(([label, text], line) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the same
            <p key={line}>
              {label && `${label}: `}
              {text}
            </p>
          ))}
        </div>
      ))}
      {testedBy && <small>Tested by {testedBy}</small>}
    </div>
  );
}
