import { formatDateTime } from '#core/kit/dates';
import type { LatestVitals } from '../../shared/vitals/latestVitals';

const BOXES: [label: string, value: (vitals: LatestVitals) => number | string | undefined][] = [
  ['Blood sugar · mg/dL', vitals => vitals.glucose],
  ['Heart rate · bpm', vitals => vitals.heartRate],
  [
    'Blood pressure · mmHg',
    // One half says nothing by itself.
    ({ systolicBP, diastolicBP }) => (systolicBP && diastolicBP ? `${systolicBP}/${diastolicBP}` : undefined),
  ],
  ['Temperature · °C', vitals => vitals.temperature],
  ['SpO₂ · %', vitals => vitals.oxygenSaturation],
  ['Respiratory rate · /min', vitals => vitals.respiratoryRate],
];

interface ProfileVitalsRowProps {
  vitals: LatestVitals | null;
  /** Said in place of the time: why there may be none. */
  note?: string;
}

/** The latest vitals, each over its name. */
export function ProfileVitalsRow({ vitals, note }: ProfileVitalsRowProps) {
  return (
    <section aria-label="Latest vitals">
      <dl className="pfp-vitals">
        {BOXES.map(([label, read]) => {
          const value = vitals ? read(vitals) : undefined;
          const isMarked = label.startsWith('Temperature') && value !== undefined;
          return (
            <div key={label} data-marked={isMarked || undefined}>
              <dt>{label}</dt>
              <dd>{value ?? '—'}</dd>
            </div>
          );
        })}
      </dl>
      {(note || vitals?.recordedAt) && (
        <p className="pfp-vitals-note">
          {note ?? `Last measured ${formatDateTime(vitals?.recordedAt, 'short')}`}
        </p>
      )}
    </section>
  );
}
