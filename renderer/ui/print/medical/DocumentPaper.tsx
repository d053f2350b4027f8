/*
 * Lays out one medical document for paper, on screen in a preview and as the element handed to
 * printing and to the PDF. The patient's particulars, the document's own statement, the filled-in
 * sections, the notes and the signature follow each other under the letterhead. It keeps no state:
 * the same props give the same paper, apart from the day, which falls back to today.
 */
import type { Ref } from 'react';
import { asText } from '#core/kit/answers';
import { formatDay, parseMoment, today } from '#core/kit/dates';
import { patientAge, patientNumber } from '../../people/patientFacts';
import { birthOnPaper } from '../../people/patientIdentity';
import { Letterhead } from '../Letterhead';
import {
  type DocumentSubject,
  type FormValues,
  firstText,
  type MedicalDocument,
  printedValue,
} from './medicalDocument';

interface DocumentPaperProps {
  /**
   * Reaches the outermost element, so that a caller can print or save exactly what is shown here.
   */
  ref: Ref<HTMLDivElement>;
  document: MedicalDocument;
  about: DocumentSubject;
  values: FormValues;
  notes: string;
  signature: string;
  /** Who signs. */
  clinician: string;
  /** When it was written; it says the age of that day. Empty where nobody knows: today's would be false. */
  day?: string;
}

/** A medical document as it will lie on paper; what was left out of the form is not there. */
export function DocumentPaper(props: DocumentPaperProps) {
  // The default steps in for undefined, not for an empty text. A caller that passes '' therefore
  // gets a paper without an age, and not one dated today.
  const { ref, document, about, values, notes, signature, clinician, day = today() } = props;
  const { patient, patientName } = about;
  const born = birthOnPaper(patient, 'long');
  // Pairs of label and value; a pair whose value is empty is dropped, so no label stands alone.
  // Born joins the birth date and the age with a dot, or shows whichever of the two there is.
  const particulars = [
    ['Patient', patientName],
    ['Number', patientNumber(patient)],
    ['Born', [born, day && patientAge(patient, parseMoment(day))].filter(Boolean).join(' · ')],
    ['Sex', firstText(asText(patient.gender), asText(patient.sex))],
  ].filter(([, value]) => value);
  const sections = document.sections
    .map(({ title, fields }) => ({
      title,
      rows: fields.flatMap(field => {
        // A field is looked up by its name in the values, and one that prints as nothing yields no
        // row. Sections are filtered afterwards, since a heading can be judged empty once its rows
        // are known.
        const value = printedValue(field, values[field.name]);
        return value ? [{ ...field, value }] : [];
      }),
    }))
    .filter(({ rows }) => rows.length > 0);
  return (
    <div ref={ref} className="md-paper">
      <Letterhead title={document.title} />
      <dl className="md-patient">
        {particulars.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {document.statement && <p className="md-statement">{document.statement(values, patientName)}</p>}
      {sections.map(({ title, rows }) => (
        <section key={title}>
          <h2>{title}</h2>
          <dl>
            {rows.map(({ name, label, kind, value }) => (
              <div key={name} data-long={kind === 'long' || kind === 'bill' || undefined}>
                <dt>{label}</dt>
                <dd>{value}</dd>
              </div>
            ))}
          </dl>
        </section>
      ))}
      {notes && (
        <section>
          <h2>Notes</h2>
          <p className="md-notes">{notes}</p>
        </section>
      )}
      <footer data-keep-together>
        <div>
          {signature && <img src={signature} alt="Signature" />}
          <span>{clinician || 'Signature'}</span>
        </div>
        <div>
          <b>{formatDay(day, 'long')}</b>
          <span>Date</span>
        </div>
      </footer>
    </div>
  );
}
