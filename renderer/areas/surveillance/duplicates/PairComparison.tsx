/*
 * Lays two patient records next to each other as a table, under a line telling who decided about
 * the pair before, if anybody did. The rows come from comparedFields, which has already worked out
 * whether two values read the same or were counted as equal. Here that verdict becomes a sign
 * between the two values, and each value is handed to Compare together with its counterpart so
 * that differences can be marked. An empty value shows as a dash.
 */
import { IconCheck, IconX } from '@tabler/icons-react';
import { Compare } from '#ui/page/Compare';
import type { PatientIdentityPair } from '../services/patientIdentityPair';
import { MpiSourceBadge } from './mpiBadges';
import { type ComparedField, comparedFields, formatMpiDate } from './mpiRules';
import './duplicates.css';

/**
 * A field that reads the same is also matched, so 'nearly' is left for one the index counted
 * although the texts differ, such as the phone '7123 4567' against '71234567'. An undefined
 * data-is leaves the attribute out.
 */
function Sign({ same, matched }: ComparedField) {
  const Icon = matched ? IconCheck : IconX;
  return (
    <span className="sd-sign" data-is={same ? undefined : matched ? 'close' : 'no'}>
      <Icon size={15} stroke={2.5} aria-hidden />
      {same ? 'the same' : matched ? 'nearly' : 'differs'}
    </span>
  );
}

/**
 * Two records side by side, below what was decided about them before. What the index counts as equal keeps its tick, and
 * the letters in which it differs are marked all the same: twins differ in little else.
 */
export function PairComparison({ pair }: { pair: PatientIdentityPair }) {
  return (
    <>
      {pair.resolvedBy && (
        <p className="sd-before">
          Last decided by {pair.resolvedBy}
          {pair.resolvedAt && `, ${formatMpiDate(pair.resolvedAt)}`}
          {pair.notes && `: ${pair.notes}`}
        </p>
      )}
      <table className="sd-table">
        <thead>
          <tr>
            <td />
            <th scope="col">
              Record A {pair.patientA.source && <MpiSourceBadge source={pair.patientA.source} />}
            </th>
            <td />
            <th scope="col">
              Record B {pair.patientB.source && <MpiSourceBadge source={pair.patientB.source} />}
            </th>
          </tr>
        </thead>
        <tbody>
          {comparedFields(pair).map(field => {
            const { label, a, b, same, matched } = field;
            // Tells Compare that the index took two differing texts for equal.
            const alike = matched && !same;
            return (
              <tr key={label}>
                <th scope="row">{label}</th>
                <td>{a ? <Compare text={a} other={b} alike={alike} /> : '—'}</td>
                <td>
                  <Sign {...field} />
                </td>
                <td>{b ? <Compare text={b} other={a} alike={alike} /> : '—'}</td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </>
  );
}
