/*
 * Shows the ART record of one client in five views: summary, visits, laboratory, infants and
 * contacts. `Client` loads the catalogue and the patient together, packs them with the writes and
 * a fresh `read` into one `HivClient`, and gives that to whichever view is chosen. Which view and
 * which visit are open is kept here, above the views, so the buttons in the header and the views
 * themselves can change both. Moves between them go through `show`, which first asks whether
 * unsaved work may be left.
 */
import { Alert, Button, Group, Text } from '@mantine/core';
import { useState } from 'react';
import {
  departmentWorkspaceService,
  getSupportFacility,
} from '#areas/departments/services/departmentWorkspaceService';
import { HctOverlay } from '#areas/registries/shared/HctOverlay';
import { birthDayText } from '#core/clinical/pregnancy';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useToday } from '#ui/data/useToday';
import { mayLeave } from '#ui/dialogs/unsaved';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { ViewTabs } from '#ui/page/ViewTabs';
import { type HivVisit, hivCatalogueOf, hivPatientOf } from '../services/hivRecords';
import { ClinicNotice } from '../shared/ClinicNotice';
import type { SpecialtyPanelProps } from '../shared/clinicTypes';
import { useClinicWrites } from '../shared/useClinicWrites';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { ExposedInfantsList } from './ExposedInfants';
import { HivLabResults, useReturnedLabs } from './HivLabResults';
import { HivVisitForm } from './HivVisitForm';
import { TreatmentTimelineChart, ViralLoadCd4Chart, WeightTrendChart } from './hivCharts';
import { type HivClient, labelIn } from './hivContext';
import {
  ART_APPOINTMENT_STATUSES,
  ART_STATUSES,
  dangersIn,
  TPT_STATES,
  VIRAL_LOAD_ACTIONS,
} from './hivWords';
import { IndexContactsList } from './IndexContacts';
import { SuppressionStatusLadder } from './SuppressionStatusLadder';
import './hiv.css';

type View = 'summary' | 'visits' | 'laboratory' | 'infants' | 'contacts';
/**
 * Stands in `open` where otherwise a visit's identifier stands, so it must never equal one.
 */
const NEW = 'new';
/**
 * Words for the testing dialog; a code without an entry is passed on as it stands.
 */
const GENDERS: Readonly<Record<string, string>> = { M: 'male', F: 'female' };

/** What the ART clinic keeps of one client. */
export function HivClinicPanel(props: SpecialtyPanelProps) {
  // Decided before `Client` is mounted, so in the support view its loading never starts. Moving
  // the check into `Client` would put it beside the hooks that request the record.
  if (getSupportFacility())
    return <Text>ART clinic records are confidential and are not shown in the support view.</Text>;
  return <Client {...props} />;
}

/**
 * Keeps the loaded record and what is open. The header is drawn before the record is there, so
 * everything in it has to bear a missing `patient`.
 */
function Client({ departmentId, enrolment, canEdit, onChanged }: SpecialtyPanelProps) {
  // Both the arguments of the patient request and the key that the load depends on, so the two
  // can't drift apart.
  const of = [departmentId, enrolment._id] as const;
  // Reads the patient without the catalogue. The first load uses it with a signal; the views get
  // it as `client.read` for a fresh look just before they save.
  const read = async (signal?: AbortSignal) =>
    hivPatientOf(await departmentWorkspaceService.hivPatient(...of, undefined, signal));
  // The two requests run side by side, and if either fails the whole load fails: no view is drawn
  // without its catalogue.
  const loaded = useSpecialtyLoad(async signal => {
    const [catalogue, patient] = await Promise.all([
      departmentWorkspaceService.hivCatalogue(departmentId, undefined, signal),
      read(signal),
    ]);
    return { catalogue: hivCatalogueOf(catalogue), patient };
  }, of);
  const writes = useClinicWrites({ reload: loaded, onChanged });
  const [view, setView] = useState<View>('summary');
  /** The visit that is open: its identifier, or a new one. */
  const [open, setOpen] = useState('');
  const [isTesting, setIsTesting] = useState(false);
  // The question must come first. If the answer is no, both view and visit stay as they are. Since
  // `visit` is empty unless given, a change of tab also forgets which visit was open, while "New
  // visit" passes `NEW` and lands in the visits view with an empty form.
  const show = async (next: View, visit = '') => {
    if (!(await mayLeave())) return;
    setView(next);
    setOpen(visit);
  };
  const name = [enrolment.firstName, enrolment.lastName].filter(Boolean).join(' ') || 'Client';
  // Undefined until the record has loaded: the tabs then have no counts and the testing button is
  // disabled.
  const patient = loaded.data?.patient;
  return (
    <div className="hv-panel">
      <div className="hv-views">
        <ViewTabs<View>
          label="Views of the record"
          value={view}
          onChange={next => void show(next)}
          options={[
            { value: 'summary', label: 'Summary' },
            { value: 'visits', label: 'Visits', count: patient?.visits.length },
            { value: 'laboratory', label: 'Laboratory', count: patient?.labs.length },
            { value: 'infants', label: 'Infants', count: patient?.infants.length },
            { value: 'contacts', label: 'Contacts', count: patient?.contacts.length },
          ]}
        />
        {canEdit && (
          <Group gap="xs" wrap="nowrap">
            <Button variant="default" disabled={!patient} onClick={() => setIsTesting(true)}>
              HIV counselling & testing…
            </Button>
            {/* It keeps its place, or a second press would open what stands beside it. */}
            <Button disabled={open === NEW} onClick={() => void show('visits', NEW)}>
              New visit
            </Button>
          </Group>
        )}
      </div>
      {isTesting && patient && (
        <HctOverlay
          client={{ id: patient.patientId, name, gender: GENDERS[patient.sex] ?? patient.sex }}
          departmentId={departmentId}
          onClose={() => setIsTesting(false)}
          onChanged={() => void loaded.reload()}
        />
      )}
      <ActionError of={writes} />
      <ClinicNotice text={writes.notice} onClose={() => writes.setNotice('')} />
      {patient?.birthsToFollow.map(({ day, isOnOrBefore }) => (
        <Alert key={day} color="red" role="alert" p="xs">
          Gave birth {birthDayText(day, isOnOrBefore)}: add the infant.
        </Alert>
      ))}
      <Loaded from={loaded} failed="The record of this client could not be loaded.">
        {({ catalogue, patient: found }) => {
          // The one object that the views share. `found` is used rather than `patient`, because
          // inside `Loaded` it is known to be there.
          const client: HivClient = {
            departmentId,
            enrolmentId: enrolment._id,
            name,
            dateOfBirth: enrolment.dateOfBirth,
            catalogue,
            patient: found,
            canEdit,
            writes,
            read,
          };
          // Has a case for each `View`; a new view needs one here and a tab above.
          switch (view) {
            case 'summary':
              return <Summary client={client} onLaboratory={() => void show('laboratory')} />;
            case 'visits':
              // `onOpen` asks about unsaved work through `show`; `onSaved` sets the visit
              // directly, without that question. This lets a visit just saved take the place of
              // `NEW` under its own identifier.
              return (
                <Visits
                  client={client}
                  open={open}
                  onOpen={visit => void show('visits', visit)}
                  onSaved={setOpen}
                />
              );
            case 'laboratory':
              return <HivLabResults client={client} />;
            case 'infants':
              return <ExposedInfantsList client={client} />;
            case 'contacts':
              return <IndexContactsList client={client} />;
          }
        }}
      </Loaded>
    </div>
  );
}

/**
 * Gathers what matters at a glance: warnings first, then treatment and suppression, then the
 * charts. It changes nothing itself and sends the reader to the laboratory view for results to be
 * checked.
 */
function Summary({ client, onLaboratory }: { client: HivClient; onLaboratory: () => void }) {
  const { catalogue, patient } = client;
  useReturnedLabs(client);
  const { record, summary, labs, visits } = patient;
  const today = useToday();
  // Undefined for a code the catalogue doesn't have; the list of facts then shows the bare code,
  // or a dash if there is no code either.
  const regimen = catalogue.regimens.find(({ code }) => code === record.regimenCode);
  const { viralLoad, appointment } = summary;
  const dangers = dangersIn(labs);
  // Voided results are left out even if they are still marked for checking: of two marked results,
  // one of them voided, one is listed.
  const toCheck = labs.filter(({ needsReview, voided }) => needsReview && !voided);
  // For an appointment that is `late` or `ltfu` the label drops the word "Next", since its date is
  // no longer ahead. The viral load line joins the due date and the action, and shows a dash when
  // both are missing.
  return (
    <div className="hv-panel">
      {record.ranOutOn && (
        <Alert color="red" role="alert" p="xs">
          No medicines since {formatDay(record.ranOutOn)}.
        </Alert>
      )}
      {dangers.length > 0 && (
        <Alert color="red" role="alert" p="xs">
          {dangers
            .map(
              each =>
                `${labelIn(catalogue.labTests, each.test)} ${each.display} (${formatDay(each.sampleDate)}): ${each.danger.toLowerCase()}`,
            )
            .join(' · ')}
        </Alert>
      )}
      {toCheck.length > 0 && (
        <Alert color="yellow" role="alert" p="xs">
          To be checked:{' '}
          {toCheck
            .map(each => `${labelIn(catalogue.labTests, each.test)} of ${formatDay(each.sampleDate)}`)
            .join(', ')}
          .{' '}
          <Button size="compact-xs" variant="white" onClick={onLaboratory}>
            Open the results
          </Button>
        </Alert>
      )}
      <div className="hv">
        <PageCard title="Treatment" tools={record.status && <ART_STATUSES.Badge of={record.status} />}>
          <FactList
            facts={[
              ['Regimen', regimen?.label || record.regimenCode || '—', true],
              ['On ART since', record.artStartDate ? formatDay(record.artStartDate) : 'Not started'],
              [
                ['late', 'ltfu'].includes(appointment.status) ? 'Appointment' : 'Next appointment',
                <>
                  {appointment.date && `${formatDay(appointment.date)} `}
                  {appointment.status && <ART_APPOINTMENT_STATUSES.Badge of={appointment.status} />}
                </>,
              ],
              [
                'Next viral load',
                [viralLoad?.due && formatDay(viralLoad.due), VIRAL_LOAD_ACTIONS.label(viralLoad?.action)]
                  .filter(Boolean)
                  .join(' · ') || '—',
              ],
              ['Cotrimoxazole', summary.ctxActive ? 'Yes' : 'No'],
              ['TB preventive therapy', TPT_STATES.label(summary.tpt) || '—'],
            ]}
          />
        </PageCard>
        <SuppressionStatusLadder viralLoad={viralLoad} />
      </div>
      <ViralLoadCd4Chart
        labs={labs}
        regimens={record.regimens}
        artStartDate={record.artStartDate}
        today={today}
      />
      <TreatmentTimelineChart regimens={record.regimens} labs={labs} today={today} />
      <WeightTrendChart visits={visits} dateOfBirth={client.dateOfBirth} today={today} />
    </div>
  );
}

interface VisitsProps {
  client: HivClient;
  /**
   * A visit's identifier, `NEW`, or empty for no choice.
   */
  open: string;
  onOpen: (visitId: string) => void;
  /**
   * Takes the identifier of the visit that should be open after a save.
   */
  onSaved: (visitId: string) => void;
}

/**
 * The form of one visit beside the list of them. The parent holds the choice; here it is only
 * worked out what an empty or unknown choice means.
 */
function Visits({ client, open, onOpen, onSaved }: VisitsProps) {
  const { catalogue, patient } = client;
  const { visits, summary } = patient;
  // The chosen visit, or else the first that isn't voided, or else the first of all. With A
  // voided, then B and C: `open` empty gives B, C's identifier gives C, and an identifier not in
  // the list gives B again. If all are voided it is A. It is undefined for a new visit and for an
  // empty list.
  const shown =
    visits.find(({ _id }) => _id === open) ??
    (open === NEW ? undefined : (visits.find(({ voided }) => !voided) ?? visits[0]));
  const isNew = open === NEW;
  // Weight and days are compared with null, so a recorded 0 still shows as "0 days"; a plain truth
  // test would drop it. Adherence is a code, and an empty one is left out.
  const detail = ({ form }: HivVisit) =>
    [
      form.weightKg !== null && `${form.weightKg} kg`,
      form.adherence && `adherence ${labelIn(catalogue.adherence, form.adherence).toLowerCase()}`,
      form.daysDispensed !== null && `${form.daysDispensed} days`,
    ]
      .filter(Boolean)
      .join(' · ');
  // The key ties the form to its visit: another visit, or a new one, mounts a fresh form instead
  // of carrying over what was typed in the last. Closing a new visit reports an empty choice,
  // which leads back to the fallback in `shown`. While a new visit is written, no row is marked as
  // open.
  return (
    <div className="hv">
      {isNew || shown ? (
        <HivVisitForm
          key={isNew ? NEW : shown!._id}
          client={client}
          {...(!isNew && shown && { visit: shown })}
          {...(isNew && { onClose: () => onOpen('') })}
          onSaved={onSaved}
        />
      ) : (
        <PageCard title="Visits">
          <Text c="dimmed">No visit was recorded yet.</Text>
        </PageCard>
      )}
      <div className="hv-side">
        <SuppressionStatusLadder viralLoad={summary.viralLoad} />
        {visits.length > 0 && (
          <PageCard title={isNew ? 'Earlier visits' : 'Visits'} flush>
            <Rows label="Visits" rows={visits} pageSize={8}>
              {visit => (
                <Row
                  key={visit._id}
                  title={`${visit.form.visitType === 'refill' ? 'Refill' : 'Visit'} · ${formatDay(visit.form.visitDate)}`}
                  detail={detail(visit)}
                  open={!isNew && visit._id === shown?._id}
                  done={visit.voided}
                  onOpen={() => onOpen(visit._id)}
                >
                  {visit.voided ? (
                    <Tag>Voided</Tag>
                  ) : visit.signedAt ? (
                    <Tag>Signed</Tag>
                  ) : (
                    <Tag color="warning">Open</Tag>
                  )}
                </Row>
              )}
            </Rows>
          </PageCard>
        )}
      </div>
    </div>
  );
}
