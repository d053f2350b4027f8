import type { CSSProperties } from 'react';
import { asText, type Fields, firstOf, isRecord, listOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { GrowingList } from './HistoryLists';
import { criticalCallText, labResultFlag } from './labFlags';

type Row = [label: string, value: string];

const rowOf = (row: Fields): Row => [
  asText(firstOf(row.label, row.testName, row.name)),
  asText(firstOf(row.value, row.result)),
];

/** What the laboratory wrote beside the value, in titled groups. */
function sectionsOf(entry: Fields): { title: string; rows: Row[] }[] {
  const sections = listOf(entry.sections).map(section => ({
    title: asText(firstOf(section.title, section.category)),
    rows: listOf(firstOf(section.results, section.items)).map(rowOf),
  }));
  if (sections.length > 0) return sections;
  const { results } = entry;
  if (results === undefined || results === null || results === '') return [];
  if (typeof results === 'string') return [{ title: '', rows: [['', results]] }];
  const rows = Array.isArray(results)
    ? results.map((each): Row => (isRecord(each) ? rowOf(each) : ['', asText(each)]))
    : [['', JSON.stringify(results)] satisfies Row];
  return [{ title: '', rows }];
}

const codesOf = ({ codes }: Fields): string =>
  (Array.isArray(codes) ? codes : [codes])
    .map(code => asText(isRecord(code) ? firstOf(code.code, code.value) : code))
    .filter(Boolean)
    .join(', ');

/** Laboratory results with what they mean; a critical one cannot be overlooked. */
export const LabResults = ({ rows }: { rows: readonly Fields[] }) => (
  <GrowingList rows={rows} label="Laboratory results">
    {(entry, at) => <Result entry={entry} isFirst={at === 0} />}
  </GrowingList>
);

function Result({ entry, isFirst }: { entry: Fields; isFirst: boolean }) {
  const flag = labResultFlag(entry);
  const codes = codesOf(entry);
  const diagnosis = asText(entry.primaryDiagnosis);
  const by = asText(firstOf(entry.testedBy, entry.labName));
  const date = asText(firstOf(entry.date, entry.resultedAt, entry.createdAt));
  return (
    <div className="vh-result" data-critical={flag.critical || undefined} data-first={isFirst || undefined}>
      <p className="vh-result-line">
        <span>
          <b>{asText(firstOf(entry.testName, entry.name)) || 'Lab Test'}</b>
          {flag.hasValue && (
            <>
              {' : '}
              {flag.value} {flag.unit} {flag.range && <small>(ref {flag.range})</small>}
            </>
          )}
        </span>
        <small>{formatDateTime(date, 'short', '')}</small>
        {flag.hasValue && flag.label && (
          <span
            className="vh-pill"
            style={{ '--vh-flag': flag.color, background: flag.background } as CSSProperties}
          >
            {flag.critical && '⚠ '}
            {flag.label}
          </span>
        )}
      </p>
      {flag.critical && (
        <p className="vh-critical">
          <span aria-hidden>⚠</span> <b>Critical value.</b> {criticalCallText(entry)}
        </p>
      )}
      {diagnosis && (
        <p>
          Primary Diagnosis: <b>{diagnosis}</b> {codes && `(${codes})`}
        </p>
      )}
      {sectionsOf(entry).map(({ title, rows }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a result never changes while it is read
        <div key={at}>
          {title && <h5>{title}</h5>}
          {rows.map(([label, value], row) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the same
            <p key={row}>
              {label && `${label}: `}
              {value}
            </p>
          ))}
        </div>
      ))}
      {by && <small>Tested by {by}</small>}
    </div>
  );
}
