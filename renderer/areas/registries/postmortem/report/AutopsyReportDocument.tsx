/*
 * Lays an issued autopsy report out as one printable page, reading the whole of it from the
 * report's stored content and loading nothing itself. The head, the deceased, the cause of death
 * and the signatures have a fixed layout with dashes or omissions for what is missing. The
 * examination between them is driven by the data: each part named in AUTOPSY_REPORT_SECTIONS is
 * sorted by sectionParts and printed by a component that calls itself for nested records. Pictures
 * must be prepared beforehand and come in as a map, so the page can be drawn in one go.
 */
import type { Ref } from 'react';
import { asText, type Fields, inside, isRecord } from '#core/kit/answers';
import { capital } from '#core/kit/words';
import type { AutopsyPhoto, AutopsyReport } from '../../services/postmortem';
import {
  AUTOPSY_REPORT_SECTIONS,
  columnsOf,
  isBlank,
  reportDay,
  reportLabel,
  reportMoment,
  reportValue,
  sectionParts,
} from './reportRules';
import './autopsy-report.css';

/** Pictures by their key in the storage, as they are printed. */
export type PreparedPhotos = Readonly<Record<string, string>>;

interface DocumentProps {
  report: AutopsyReport;
  /**
   * A key that is missing from this map prints "Photo unavailable" in its figure, so pictures may
   * arrive later than the report.
   */
  photos: PreparedPhotos;
  /**
   * Points at the root element, which the modal hands to savePdf.
   */
  ref?: Ref<HTMLDivElement>;
}

/**
 * Takes finished text and puts in no dash of its own: the caller decides whether an empty value
 * becomes "—" or the line is left out.
 */
const Line = ({ label, children }: { label: string; children: string }) => (
  <div className="ar-line">
    <dt>{label}</dt>
    <dd>{children}</dd>
  </div>
);

/**
 * The section stays the same at every depth, because reportValue picks the unit by it: a weight
 * inside a nested group of internalExamination is still printed in grams, as 350 becomes "350 g".
 */
interface SectionBodyProps {
  data: Fields;
  section: string;
  without?: readonly string[];
  photos: PreparedPhotos;
}

/** Prints whatever a part of the examination holds: values, lists, tables, photos, and what stands one level deeper. */
function ReportSectionBody({ data, section, without, photos }: SectionBodyProps) {
  // Blank values are already gone here, so every list has at least one item and every heading
  // below has something under it.
  const { plain, lists, tables, groups } = sectionParts(data, without);
  // sectionParts leaves images out of all four kinds, so they are picked up here. The cast checks
  // nothing but that each entry is a record, which is why the markup tests for a key before it
  // prints a figure.
  const images = (Array.isArray(data.images)
    ? data.images.filter(isRecord)
    : []) as unknown as AutopsyPhoto[];
  // The order on paper is single values and lists, then tables, photos and nested groups. A list
  // of one prints bare, a longer one is numbered: ['Ana', 'Ben'] gives "1. Ana" and "2. Ben" on
  // lines of their own. An empty table cell gets a dash, but false is an answer and prints "No".
  return (
    <>
      {plain.length + lists.length > 0 && (
        <dl>
          {plain.map(([key, value]) => (
            <Line key={key} label={reportLabel(key)}>
              {reportValue(section, key, value)}
            </Line>
          ))}
          {lists.map(([key, items]) => (
            <Line key={key} label={reportLabel(key)}>
              {items.length > 1
                ? items.map((item, at) => `${at + 1}. ${asText(item)}`).join('\n')
                : asText(items[0])}
            </Line>
          ))}
        </dl>
      )}
      {tables.map(([key, rows]) => (
        <div key={key}>
          <h4>{reportLabel(key)}</h4>
          <table>
            <thead>
              <tr>
                {columnsOf(rows).map(column => (
                  <th key={column}>{reportLabel(column)}</th>
                ))}
              </tr>
            </thead>
            <tbody>
              {rows.map((row, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a printed row stays where it is
                <tr key={at} data-keep-together>
                  {columnsOf(rows).map(column => (
                    <td key={column}>
                      {isBlank(row[column]) ? '—' : reportValue(section, column, row[column])}
                    </td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      ))}
      {images.some(({ key }) => key) && (
        <div className="ar-photos">
          {images
            .filter(({ key }) => key)
            .map(({ id, key, caption, region }) => (
              <figure key={id} data-keep-together>
                {photos[key] ? <img src={photos[key]} alt={caption} /> : <span>Photo unavailable</span>}
                {(region || caption) && (
                  <figcaption>{[region, caption].filter(Boolean).join(' — ')}</figcaption>
                )}
              </figure>
            ))}
        </div>
      )}
      {groups.map(([key, inner]) => (
        <div key={key} className="ar-group">
          <h4>{reportLabel(key)}</h4>
          <ReportSectionBody data={inner} section={section} photos={photos} />
        </div>
      ))}
    </>
  );
}

/** The autopsy as it was when its report was issued, laid out as a paper. */
export function AutopsyReportDocument({ report, photos, ref }: DocumentProps) {
  const { content, documentNumber } = report;
  // Trimming makes a field of nothing but spaces count as empty, so the tests below drop its line
  // or fall back to the dash.
  const text = (name: string) => asText(content[name]).trim();
  const deceased = inside(content.deceased);
  const death = inside(content.death);
  const review = inside(content.review);
  // Printed under the cause of death, and for that reason excluded from the findings in
  // AUTOPSY_REPORT_SECTIONS. The two belong together: without the exclusion the summary would
  // stand on the paper twice.
  const summary = asText(inside(content.findings).summary);
  // Held apart so that an empty value reaches the dash and only a real one is capitalised.
  const sex = asText(deceased.gender);
  return (
    <div ref={ref} className="ar-page">
      <header>
        {text('facility') && <p>{text('facility')}</p>}
        <h2>Autopsy Report</h2>
        <p>
          Report no. {documentNumber || '—'} · Case {text('caseNumber') || '—'} · Issued{' '}
          {reportMoment(report.generatedAt)}
        </p>
      </header>
      <section data-keep-together>
        <h3>Deceased</h3>
        <dl>
          <Line label="Name">{asText(deceased.name) || '—'}</Line>
          <Line label="Velto ID">{asText(deceased.mrn) || '—'}</Line>
          <Line label="Sex">{sex ? capital(sex) : '—'}</Line>
          <Line label="Date of birth">{reportDay(deceased.dateOfBirth)}</Line>
          {asText(deceased.nationalId) && <Line label="National ID">{asText(deceased.nationalId)}</Line>}
          <Line label="Date of death">{reportMoment(death.dateOfDeath)}</Line>
          <Line label="Place of death">{asText(death.placeOfDeath) || '—'}</Line>
          {asText(death.registrationNumber) && (
            <Line label="Death registration">{asText(death.registrationNumber)}</Line>
          )}
          <Line label="Autopsy requested">{reportDay(content.requestedAt)}</Line>
          {text('reason') && <Line label="Reason for autopsy">{text('reason')}</Line>}
        </dl>
      </section>
      <section data-keep-together>
        <h3>Cause of death</h3>
        <p className="ar-cause">
          {text('primaryCauseOfDeath') || '—'}
          {text('primaryCauseIcdCode') && <span>ICD-10 {text('primaryCauseIcdCode')}</span>}
        </p>
        <dl>
          <Line label="Manner of death">{text('mannerOfDeath') || '—'}</Line>
          <Line label="Clinical cause (before autopsy)">{asText(death.clinicalCauseOfDeath) || '—'}</Line>
        </dl>
        {content.causeChangedByAutopsy === true && <p>The autopsy revised the clinical cause of death.</p>}
        {summary && (
          <>
            <h4>Summary</h4>
            <p className="ar-text">{summary}</p>
          </>
        )}
      </section>
      {AUTOPSY_REPORT_SECTIONS.map(([key, title, without]) => {
        const data = inside(content[key]);
        // The excluded names go before the blank test, not after it. Findings of { summary:
        // 'Sepsis', notes: '' } leave { notes: '' }, which is blank, so no "Findings" heading
        // appears with nothing beneath it.
        const shown = Object.fromEntries(Object.entries(data).filter(([name]) => !without.includes(name)));
        // A part that was never filled in is skipped with its heading. One that holds just {
        // requested: false } stays, since false and 0 are not blank.
        if (isBlank(shown)) return null;
        // The key serves as the section name too, and so decides the units inside.
        return (
          <section key={key}>
            <h3 data-keep-together>{title}</h3>
            <ReportSectionBody data={shown} section={key} photos={photos} />
          </section>
        );
      })}
      {text('doctorNotes') && (
        <section data-keep-together>
          <h3>Examining doctor's notes</h3>
          <p className="ar-text">{text('doctorNotes')}</p>
        </section>
      )}
      <section className="ar-signed" data-keep-together>
        <div>
          {text('doctorSignature').startsWith('data:image') && (
            <img src={text('doctorSignature')} alt="Signature" />
          )}
          <b>{text('examiningDoctor') || 'Examining doctor'}</b>
          <small>
            Examining doctor · signed {reportMoment(text('doctorSignedAt') || text('completedAt'))}
          </small>
        </div>
        <div>
          <b>{asText(review.reviewedBy) || 'Reviewed'}</b>
          <small>Reviewed {reportMoment(review.reviewedAt)}</small>
          {asText(review.adminNotes) && <small>{asText(review.adminNotes)}</small>}
        </div>
      </section>
      <footer>
        Confidential medical record · {documentNumber}
        {text('finalizedAt') && ` · Case finalized ${reportDay(text('finalizedAt'))}`}
      </footer>
    </div>
  );
}
