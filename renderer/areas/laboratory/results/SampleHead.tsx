import { formatDateTime } from '#core/kit/dates';
import { IdentityLine } from '#ui/people/IdentityLine';
import { patientName } from '#ui/people/patientFacts';
import type { SampleRow } from '../collection/sampleRules';
import { labPatient } from '../shared/requests/labIdentity';
import { LAB_PRIORITIES, priorityOf } from '../shared/requests/turnaround';
import './results.css';

/** Whose sample it is: stays in sight while the lines scroll. */
export function SampleHead({ sample }: { sample: SampleRow }) {
  const patient = labPatient(sample.whose);
  const { barcode, requestNumber, sampleType, container, method, collectionTime, doctor, place, notes } =
    sample;
  const told = [...new Set([sample.whose.notes, notes])].filter(Boolean).join(' · ');
  const taken = collectionTime && `Collected ${formatDateTime(collectionTime)}`;
  return (
    <div className="lab-whose">
      <div>
        <strong>{patientName(patient)}</strong>
        <span>
          <IdentityLine of={patient} />
        </span>
        {/* Taken beside a drip, or hours before its server heard of it: that changes what a value means. */}
        {told && <b role="note">{told}</b>}
      </div>
      <div>
        <span>
          <LAB_PRIORITIES.Badge of={priorityOf(sample)} />{' '}
          {[barcode, requestNumber, sampleType, container, method]
            .filter(text => text && text !== '—')
            .join(' · ')}
        </span>
        <span>
          {[taken && (doctor === '—' ? taken : `${taken} by ${doctor}`), place].filter(Boolean).join(' · ')}
        </span>
      </div>
    </div>
  );
}
