import type { NicuAdmission } from '../services/nicuAdmission';
import { nicuValues, shownNicuValues } from './nicuVitals';
import './nicu.css';

/** Whatever is not usual, the heart and the oxygen; all of it on pointing there. */
export function NewestNicuValues({ of }: { of: NicuAdmission }) {
  const values = nicuValues(of);
  if (values.length === 0) return 'No reading yet';
  return (
    <span className="nicu-values" title={values.map(({ text }) => text).join(', ')}>
      {shownNicuValues(of).map(({ key, text, isCritical }) => (
        <span key={key} data-critical={isCritical || undefined}>
          {text}
        </span>
      ))}
    </span>
  );
}
