/*
 * Lays out a finished discharge report as a printable sheet, from the patient's header rows
 * through diagnosis, course and body maps to follow-up and signature. The report arrives with its
 * texts already made; three small components decide how empty and long values look. Two flags
 * change what appears: a draft gets a warning and a blank signature line, and a stay that ended in
 * death loses its medicines, instructions and follow-up unless somebody wrote something there.
 * Nothing is loaded or stored here, though the current day is read when the report carries no
 * date.
 */
import type { ReactNode } from 'react';
import type { BodyMap } from '#areas/patients/services/bodyMap';
import { PrintableBodyMaps } from '#areas/patients/shared/body-maps/PrintableBodyMaps';
import { paddedDay } from '#core/display/dates';
import type { DateValue } from '#core/kit/dates';
import { timeNow } from '#core/kit/dates';
import type { DischargeSummaryReport, SummaryField } from './summaryReport';
import './discharge-summary.css';

/**
 * An empty value prints as a dash, so the row still shows that nothing was recorded. Rows that
 * should vanish when empty, such as wound or mobility, are left out by the caller instead. The
 * child has to be one string: text mixed with expressions would arrive as an array.
 */
const Line = ({ label, children }: { label: string; children: string }) => (
  <p>
    <b>{label}:</b> {children || '—'}
  </p>
);

/**
 * The attribute marks heading and content as one block for printing. Texts that may run long go
 * through TextSection, which puts only their first lines in here.
 */
const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section data-keep-together>
    <h2>{title}</h2>
    {children}
  </section>
);

/** Lines that stay below their heading; the rest of a long text may go on over the page. */
const FIRST_LINES = 4;

/**
 * Of six lines, the first four go inside the section with the heading and the last two follow in a
 * paragraph of their own, outside the kept block. With four or fewer there is no second paragraph.
 */
function TextSection({ title, children }: { title: string; children: string }) {
  // An empty text becomes the single line '—', so the heading never stands alone. Only line breaks
  // count: a long paragraph without any is one line and stays whole in the section.
  const lines = (children || '—').split('\n');
  return (
    <>
      <Section title={title}>
        <p className="ds-text">{lines.slice(0, FIRST_LINES).join('\n')}</p>
      </Section>
      {lines.length > FIRST_LINES && <p className="ds-text">{lines.slice(FIRST_LINES).join('\n')}</p>}
    </>
  );
}

interface DischargeSummarySheetProps {
  /**
   * Whatever SummaryField names must hold a string, since isShown trims it; spaces alone count as
   * nothing written.
   */
  report: DischargeSummaryReport;
  /** Nobody has published it as it stands: it must not read as signed. */
  isDraft: boolean;
  /** Nobody who has died goes home. */
  isOfDeath: boolean;
  /** Null when they could not be loaded. */
  bodyMaps: readonly BodyMap[] | null | undefined;
  /**
   * Only handed on to the body maps; the header takes the age from the report.
   */
  dateOfBirth?: DateValue;
}

/** The discharge summary as it is printed and handed out. */
export function DischargeSummarySheet({
  report,
  isDraft,
  isOfDeath,
  bodyMaps,
  dateOfBirth,
}: DischargeSummarySheetProps) {
  // What somebody has written and signed is shown all the same.
  const isShown = (...fields: SummaryField[]) => !isOfDeath || fields.some(name => report[name].trim());
  // Empty parts are dropped before joining: '54' without a sex gives '54' with no stray slash, and
  // two empty parts give '', which Line prints as a dash.
  const pair = (...parts: string[]) => parts.filter(Boolean).join(' / ');
  // Without a code the whole row is left out. Code 'X1' with set 'MY_SET' prints as 'X1 (MY SET)',
  // and without a set the code stands alone.
  const { primaryDiagnosisCode: code, primaryDiagnosisCodeSet: codeSet } = report;
  return (
    <article className="ds-sheet">
      <header>
        <h1>DISCHARGE SUMMARY</h1>
        <p>{report.hospital}</p>
        {isDraft && <p className="ds-warning">Draft, not published</p>}
      </header>
      <div className="ds-who">
        <Line label="Patient">{report.patientName}</Line>
        <Line label="MRN">{report.mrn}</Line>
        <Line label="Age / Sex">{pair(report.age, report.gender)}</Line>
        <Line label="Ward / Bed">{pair(report.ward, report.bed)}</Line>
        <Line label="Admitted">{report.admissionDate}</Line>
        <Line label="Discharged">{report.dischargeDate}</Line>
        <Line label="Attending doctor">{report.attendingDoctor}</Line>
        <Line label="Length of stay">{report.lengthOfStay}</Line>
      </div>
      <Section title="ADMISSION DETAILS">
        <Line label="Reason for admission">{report.reasonForAdmission}</Line>
        <Line label="Chief complaints">{report.chiefComplaint}</Line>
        <Line label="Initial diagnosis">{report.initialDiagnosis}</Line>
      </Section>
      <Section title="FINAL DIAGNOSIS">
        <Line label="Primary">{report.primaryDiagnosis}</Line>
        {code && <Line label="ICD code">{codeSet ? `${code} (${codeSet.replace(/_/g, ' ')})` : code}</Line>}
        <Line label="Secondary / co-existing">{report.secondaryDiagnosis}</Line>
      </Section>
      <TextSection title="HOSPITAL COURSE">{report.hospitalCourse}</TextSection>
      <TextSection title="INVESTIGATIONS">{report.investigations}</TextSection>
      <TextSection title="PROCEDURES / SURGERY">{report.procedures}</TextSection>
      <PrintableBodyMaps
        maps={bodyMaps}
        dateOfBirth={dateOfBirth}
        headingStyle={{ margin: '14px 0 4px', fontSize: 12, fontWeight: 700, letterSpacing: '0.04em' }}
      />
      {isShown('medications') && (
        <TextSection title="MEDICATIONS AT DISCHARGE">{report.medications}</TextSection>
      )}
      <Section title="CONDITION AT DISCHARGE">
        <Line label="Condition">{report.conditionAtDischarge}</Line>
        <Line label="Vital signs">{report.vitals}</Line>
        {report.woundStatus && <Line label="Wound">{report.woundStatus}</Line>}
        {report.mobility && <Line label="Mobility / function">{report.mobility}</Line>}
      </Section>
      {isShown('diet', 'activity', 'woundCare', 'medicationInstructions', 'warningSigns') && (
        <Section title="DISCHARGE INSTRUCTIONS">
          <Line label="Diet">{report.diet}</Line>
          <Line label="Activity">{report.activity}</Line>
          {report.woundCare && <Line label="Wound care">{report.woundCare}</Line>}
          <Line label="Medication instructions">{report.medicationInstructions}</Line>
          <p className="ds-warning">
            <b>Warning signs (seek care immediately):</b> {report.warningSigns || '—'}
          </p>
        </Section>
      )}
      {isShown('followUpDoctor', 'followUpDate', 'followUpTests') && (
        <Section title="FOLLOW-UP">
          <Line label="Doctor / department">{report.followUpDoctor}</Line>
          <Line label="Follow-up date">{report.followUpDate}</Line>
          {report.followUpTests && <Line label="Tests required">{report.followUpTests}</Line>}
        </Section>
      )}
      {report.pendingResults && <TextSection title="PENDING RESULTS">{report.pendingResults}</TextSection>}
      <footer data-keep-together>
        <p>
          Treating physician: {report.treatingPhysician || '—'}
          {report.department && <span>Dept: {report.department}</span>}
        </p>
        <p>
          Signature: {(!isDraft && report.signature) || '________________'}
          <span>Date: {report.reportDate || paddedDay(timeNow())}</span>
        </p>
      </footer>
    </article>
  );
}
