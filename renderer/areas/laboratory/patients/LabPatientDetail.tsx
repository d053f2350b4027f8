/*
 * Shows the patient behind a laboratory request: details, clinical summary, result sections and
 * previous results, with buttons to print or save the report. The parts load separately, each with
 * its own failure text, so one that fails does not take the others with it. All of them go by the
 * id of the request, while the patient's own id serves the activity log. Results and previous
 * results pass through a filter by facility before they are drawn.
 */
import { Accordion, Button } from '@mantine/core';
import { IconDownload, IconPrinter } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { activityLogService } from '#areas/facility/services/activityLogService';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { formatDay, today } from '#core/kit/dates';
import { getFacilityId } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { PatientBar } from '#ui/people/PatientBar';
import type { ScreenProps } from '#ui/shell/screen';
import type { LabOrder } from '../services/labOrder';
import { labPatientsService } from '../services/labPatientsService';
import type { LabReport } from '../services/labReport';
import { labRequestsService } from '../services/labRequestsService';
import { ResultFlagTag } from '../shared/report/LabReportSheet';
import { LabReportView } from '../shared/report/LabReportView';
import { usePersonDetails } from './usePersonDetails';
import './patients.css';

interface LabPatientDetailProps extends ScreenProps {
  /** The request through which the patient was opened. */
  request?: LabOrder;
  onBack?: () => void;
}

/**
 * Pairs of label and field of the summary, in the order of display. A field that the answer lacks
 * still gets its row, with "--" as value.
 */
const SUMMARY: [label: string, field: string][] = [
  ['Active Diagnosis', 'activeDiagnosis'],
  ['Medications', 'medications'],
  ['Recent Procedure', 'recentProcedure'],
  ['Latest Vitals', 'latestVitals'],
  ['Past Clinic', 'pastClinic'],
  ['Past Medications', 'pastMedications'],
];
/**
 * These are compared with the ids of the sections, not with their titles. Any other section starts
 * closed.
 */
const OPEN_AT_FIRST = ['hematology', 'biochemistry', 'microbiology'];

const shown = (value: unknown) => asText(value) || '--';

/** What another facility found is its own, unless nobody is named. */
function ownOnly(entries: readonly Fields[]): Fields[] {
  // With "F1" as own facility, entries of "F1" and entries without a facility stay, and those of
  // "F2" go. If the session has no facility there is nothing to compare with, so all entries are
  // returned, as a copy because the parameter is read-only.
  const own = getFacilityId();
  // The facility may stand in an entry as a plain id or as a facility of its own, so both places
  // are looked at.
  const facilityOf = (entry: Fields) => asText(firstOf(entry.facilityId, idOf(entry.facility)));
  return own ? entries.filter(entry => !facilityOf(entry) || facilityOf(entry) === own) : [...entries];
}

/** The patient behind a request: who they are, how they are, and what was found before. */
export function LabPatientDetail({ request, onBack }: LabPatientDetailProps) {
  // Without a request both ids are empty, which keeps the log entry and the loads below from
  // starting.
  const { _id: id, patientId } = request ?? { _id: '', patientId: '' };
  // A report held here is what opens the report view, and closing the view clears it. The wish to
  // print or save is stored with it, since it is known at the click but needed only once the
  // report is there.
  const [report, setReport] = useState<{ report: LabReport; atOnce: 'print' | 'save' }>();
  // Depends on the two ids and not on the request object, so a new object for the same patient
  // does not log a second view.
  useEffect(() => {
    if (!patientId) return;
    // Who looked at whose results is kept, but nobody waits for it.
    void activityLogService.log({
      action: 'VIEW',
      module: 'laboratory',
      page: `/laboratory/patients/${id}`,
      resourceType: 'Patient',
      resourceId: patientId,
    });
  }, [id, patientId]);

  // Shared by the three loads below, so that they start under the same condition and follow the
  // same request when it changes.
  const of = { choice: [id], when: id !== '' };
  const { details, whose } = usePersonDetails(id, request);
  const summary = useLoaded({ ...of, load: signal => labRequestsService.getClinicalSummary(id, signal) });
  const previous = useLoaded({
    ...of,
    // Filtered inside the load, so a list in which nothing of the own facility is left counts as
    // empty and gets the "No Previous Results" notice instead of a blank card.
    load: async signal => ownOnly(await labPatientsService.getPreviousResults(id, signal)),
  });
  const sections = useLoaded({
    ...of,
    load: async signal => ownOnly(await labPatientsService.getResultSections(id, signal)),
  });
  // Both buttons run this one action and are blocked together while it is busy. The report is
  // fetched anew at each press, so it is not an older one kept from before.
  const open = useAction(
    async (atOnce: 'print' | 'save') => setReport({ report: await labRequestsService.getReport(id), atOnce }),
    { done: false, failed: 'Could not load the report. Please try again.' },
  );

  const known = details.data;
  // Three cases: the text once the details are there, null when loading them failed, undefined
  // while they are still on their way. The tiles are thus not filled with "--" before anything is
  // known. With the details there, a height of 170 and no weight read "170/--".
  const tile = (value: unknown) => (known ? shown(value) : details.error ? null : undefined);
  // Location and ward come from the details, the department from the request, so the department
  // can be shown before the details arrive. Missing parts leave no separator behind: a ward and a
  // department alone give "Ward 3 · Surgery".
  const place = [known?.location, known?.ward, request?.department].map(asText).filter(Boolean).join(' · ');

  return (
    <div className="lab-details">
      <PatientBar
        {...whose}
        onRetry={details.reload}
        onBack={onBack}
        place={place}
        actions={
          <>
            <span style={{ alignSelf: 'center' }}>{formatDay(today())}</span>
            <Button
              variant="default"
              leftSection={<IconDownload size={16} />}
              disabled={open.busy}
              onClick={() => open.run('save')}
            >
              Download PDF
            </Button>
            <Button
              leftSection={<IconPrinter size={16} />}
              loading={open.busy}
              onClick={() => open.run('print')}
            >
              Print Report
            </Button>
          </>
        }
      />
      <ActionError of={open} />
      <StatTiles
        tiles={[
          { label: 'Blood Group', value: tile(known?.bloodGroup) },
          {
            label: 'Height / Weight',
            value: tile(`${shown(known?.height)}/${shown(known?.weight)}`),
          },
          { label: 'Assigned Doctor', value: tile(known?.assignedDoctor) },
        ]}
      />
      <PageCard title="Clinical Summary">
        <Loaded from={summary} failed="The clinical summary could not be loaded.">
          {found => <FactList facts={SUMMARY.map(([label, field]) => [label, shown(found[field])])} />}
        </Loaded>
      </PageCard>
      <PageCard title="Results">
        <Loaded
          from={sections}
          failed="The results could not be loaded."
          empty={
            <EmptyState
              size="medium"
              title="No Lab Results"
              description="No lab result sections available for this patient."
            />
          }
        >
          {rows => (
            <Accordion multiple defaultValue={OPEN_AT_FIRST}>
              {rows.map(section => (
                <Accordion.Item key={idOf(section)} value={idOf(section)}>
                  <Accordion.Control>{asText(section.title)}</Accordion.Control>
                  <Accordion.Panel>
                    <FactList
                      facts={(Array.isArray(section.results) ? section.results : [])
                        .filter(isRecord)
                        .map(({ label, value, flag }: Fields) => [
                          asText(label),
                          <span key="value">
                            {shown(value)} <ResultFlagTag flag={flag} />
                          </span>,
                        ])}
                    />
                  </Accordion.Panel>
                </Accordion.Item>
              ))}
            </Accordion>
          )}
        </Loaded>
      </PageCard>
      <PageCard title="Previous Results">
        <Loaded
          from={previous}
          failed="The previous results could not be loaded."
          empty={
            <EmptyState
              type="documents"
              size="small"
              title="No Previous Results"
              description="No previous lab results found for this patient."
            />
          }
        >
          {rows => (
            <div className="lab-previous">
              {rows.map(each => (
                <article className="lab-visit" key={idOf(each)}>
                  <b>{formatDay(asText(each.date))}</b>
                  {asText(each.sharedFrom) && <Tag color="info">{asText(each.sharedFrom)}</Tag>}
                  <p>{asText(each.location)}</p>
                  {asText(each.description)}
                </article>
              ))}
            </div>
          )}
        </Loaded>
      </PageCard>
      {report && <LabReportView {...report} onClose={() => setReport(undefined)} />}
    </div>
  );
}
