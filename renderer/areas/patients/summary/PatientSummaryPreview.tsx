import type { ReactNode } from 'react';
import { isRecord, listOf } from '#core/kit/answers';
import type { PatientSummaryPrintModel } from '../services/patientSummaryService';
import './patient-summary.css';

interface PatientSummaryPreviewProps {
  print: PatientSummaryPrintModel | null | undefined;
  preset: string;
  facilityName?: string | null;
}

/** The summary as it will be on paper; its number and code come with the file. */
export function PatientSummaryPreview({ print, preset, facilityName }: PatientSummaryPreviewProps) {
  if (!isRecord(print)) return null;
  const { patient = {}, author, bloodGroup, vitals } = print as PatientSummaryPrintModel;
  const rows = <Name extends keyof PatientSummaryPrintModel>(name: Name) =>
    listOf<Row<Name>>((print as PatientSummaryPrintModel)[name]);
  const seasonal = rows('seasonal');
  const procedures = rows('procedures');
  const allergies = rows('allergies');
  return (
    <article className="ps-paper" aria-label="Preview of the summary">
      <header>
        <div>
          <b>{facilityName || 'Velto'}</b>
          <h2>PATIENT SUMMARY</h2>
          <span>Preview</span>
        </div>
        <small>A verification code and QR are added when the PDF is downloaded.</small>
        <i className="ps-code" />
      </header>
      <p className="ps-banner">
        {preset === 'seasonal_worker' ? 'SEASONAL WORKER SUMMARY' : 'PATIENT SUMMARY'} · International Patient
        Summary (IPS)
      </p>
      <div className="ps-boxes">
        <section>
          <h3>Patient</h3>
          <Fact label="Name">
            <b>{patient.name}</b>
          </Fact>
          <Fact label="Sex / age">{patient.sexAge}</Fact>
          <Fact label="Date of birth">{patient.dob || 'Not recorded'}</Fact>
          <Fact label="Record no.">{patient.mrn}</Fact>
          <Fact label="IDs">{patient.ids}</Fact>
          <Fact label="Address">{patient.address}</Fact>
        </section>
        <section>
          {seasonal.length > 0 && <h3>Seasonal work</h3>}
          {seasonal.map(([label, value]) => (
            <Fact key={label} label={label}>
              {value}
            </Fact>
          ))}
          <h3>Prepared by</h3>
          <Fact label="Clinician">
            <b>{author?.name || 'Not recorded'}</b> {author?.role && `(${author.role})`}
          </Fact>
        </section>
      </div>
      <section className="ps-alert">
        <h3>Allergies and intolerances</h3>
        {allergies.length === 0 && (
          <p>
            <b>No information about allergies.</b>
          </p>
        )}
        {allergies.map(({ text, detail }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a paper never changes while it is shown
          <p key={at}>
            <b>
              {text}
              {detail && ':'}
            </b>{' '}
            {detail}
          </p>
        ))}
        {bloodGroup && (
          <p>
            Blood group: <b>{bloodGroup}</b>
          </p>
        )}
      </section>
      <Part
        title="Active problems"
        heads={['Problem', 'Code', 'Since']}
        rows={rows('problems').map(({ text, code, since }) => [text, code, since])}
        none="No information about problems."
      />
      <Part
        title="Diagnoses at visits and admissions"
        heads={['Diagnosis', 'Code', 'Where', 'Date']}
        rows={rows('pastIllnesses').map(({ text, code, where, date }) => [text, code, where, date])}
      />
      <Part
        title="Current medicines"
        heads={['Medicine', 'Directions', 'Since']}
        rows={rows('medications').map(({ text, directions, since }) => [text, directions, since])}
        none="No information about medicines."
      />
      <Part
        title="Immunisations"
        heads={['Vaccine', 'Dose', 'Date']}
        rows={rows('immunizations').map(({ text, dose, date }) => [text, dose, date])}
      />
      <Part
        title="Results"
        heads={['Test', 'Result', 'Date']}
        rows={rows('results').map(({ text, value, date }) => [text, value, date])}
      />
      {(vitals?.line || procedures.length > 0) && (
        <section>
          <h3>Vital signs and past history</h3>
          {vitals?.line && (
            <p className="ps-quiet">
              {vitals.line} {vitals.date && `(${vitals.date})`}
            </p>
          )}
          {procedures.map(each => (
            <p key={each}>{each}</p>
          ))}
        </section>
      )}
    </article>
  );
}

type Row<Name extends keyof PatientSummaryPrintModel> =
  NonNullable<PatientSummaryPrintModel[Name]> extends readonly (infer Each)[] ? Each : never;

const Fact = ({ label, children }: { label: string; children: ReactNode }) =>
  children ? (
    <p className="ps-fact">
      <span>{label}</span> <span>{children}</span>
    </p>
  ) : null;

interface PartProps {
  title: string;
  heads: readonly string[];
  rows: readonly (readonly (string | undefined)[])[];
  /** Said where the section stays although it is empty. */
  none?: string;
}

function Part({ title, heads, rows, none }: PartProps) {
  if (rows.length === 0 && !none) return null;
  return (
    <section>
      <h3>{title}</h3>
      {rows.length === 0 ? (
        <p>{none}</p>
      ) : (
        <table>
          <thead>
            <tr>
              {heads.map(head => (
                <th key={head}>{head}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map((row, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a paper never changes while it is shown
              <tr key={at}>
                {row.map((cell, column) => (
                  <td key={heads[column]}>{cell}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </section>
  );
}
