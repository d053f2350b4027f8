/*
 * Draws the block that identifies a printed form: the facility's letterhead where it has a name,
 * then a table of the patient's and the admission's particulars. The table is built from a fixed
 * list of rows, each with two pairs of label and value. What is not known still gets its cell, so
 * the layout is the same for each patient.
 */
import { patientSex } from '#ui/people/patientIdentity';
import type { ClinicalFormContext } from '../services/formDefinition';
import './form/forms.css';

/** The letterhead and whose form it is, above every form and sheet; nothing without a context. */
export function PrintableFormHeader({ context }: { context?: ClinicalFormContext | null }) {
  if (!context) return null;
  // These defaults replace undefined but not null; a null admission or letterhead is caught by the
  // optional chaining further down.
  const { patient = {}, admission = {}, letterhead = {} } = context;
  // A falsy value prints as a dash, so blanks can be seen on paper. Gender goes through patientSex
  // only when there is one. The first label of a row is also its React key and must stay unique.
  const rows: [label: string, value: unknown][][] = [
    [
      ["Patient's Name", patient.fullName],
      ['Gender M/F', patient.gender && patientSex({ gender: patient.gender })],
    ],
    [
      ['Hospital Number', patient.hospitalNumber],
      ['Age', patient.ageDisplay],
    ],
    [
      ['Ward', admission?.wardName],
      ['Bed Number', admission?.bedNumber],
    ],
  ];
  return (
    <header className="cf-header">
      {letterhead?.name && (
        <div className="cf-letterhead">
          {letterhead.subtitle && <span>{letterhead.subtitle}</span>}
          <strong>{letterhead.name}</strong>
          {letterhead.address && <span>{letterhead.address}</span>}
        </div>
      )}
      <table>
        <caption>Patient Identification Reference</caption>
        <tbody>
          {rows.map(pairs => (
            <tr key={pairs[0]![0]}>
              {pairs.map(([label, value]) => [
                <th key={label} scope="row">
                  {label}
                </th>,
                <td key={`${label} value`}>{String(value || '—')}</td>,
              ])}
            </tr>
          ))}
        </tbody>
      </table>
      {letterhead?.localFormNumber && <small>{letterhead.localFormNumber}</small>}
    </header>
  );
}
