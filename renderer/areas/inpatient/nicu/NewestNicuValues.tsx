import type { NicuAdmission } from '../services/nicuAdmission';
import { nicuValues } from './nicuVitals';
import './nicu.css';

const USUAL = ['heartRateBpm', 'oxygenSaturationPercent', 'fio2Percent'];

/** What is critical in full, of the rest the heart and the oxygen, with how much of it is given; all of it on pointing there. */
export function NewestNicuValues({ of }: { of: NicuAdmission }) {
  const values = nicuValues(of);
  if (values.length === 0) return 'No reading yet';
  return (
    <span className="nicu-values" title={values.map(({ text }) => text).join(', ')}>
      {values
        .filter(({ key, isCritical }) => isCritical || USUAL.includes(key))
        .map(({ key, text, isCritical }) => (
          <span key={key} data-critical={isCritical || undefined}>
            {text}
          </span>
        ))}
    </span>
  );
}
