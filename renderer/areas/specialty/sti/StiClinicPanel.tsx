import { Alert, Button, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import {
  departmentWorkspaceService,
  getSupportFacility,
} from '#areas/departments/services/departmentWorkspaceService';
import { asText, type Fields, listOf } from '#core/kit/answers';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useToday } from '#ui/data/useToday';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageCard } from '#ui/page/PageCard';
import { stiCatalogueOf, stiPatientOf } from '../services/stiRecords';
import { ClinicNotice } from '../shared/ClinicNotice';
import type { SpecialtyPanelProps } from '../shared/clinicTypes';
import { useClinicWrites } from '../shared/useClinicWrites';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { StiEpisodeCard } from './StiEpisodeCard';
import { StiFirstVisitForm } from './StiFirstVisitForm';
import { StiRegistration } from './StiRegistration';
import { StiReviewVisitForm } from './StiReviewVisitForm';
import {
  AnogenitalFindingsDiagram,
  examinedParts,
  HivTestingAlgorithmChart,
  SyphilisStagesChart,
} from './stiCharts';
import type { StiClient, StiVisitProps } from './stiContext';
import { doseText, openEpisode, shownVisit, summariseLabSync, syphilisStageOf } from './stiWords';
import './sti.css';

/** What the STI clinic keeps of one client: episodes with their visits, and the visit that is held. */
export function StiClinicPanel(props: SpecialtyPanelProps) {
  if (getSupportFacility())
    return <Text>STI Clinic records are confidential and are not shown in the support view.</Text>;
  return <Client {...props} />;
}

function Client({ departmentId, enrolment, canEdit, onChanged }: SpecialtyPanelProps) {
  const of = [departmentId, enrolment._id] as const;
  const readPatient = async (signal?: AbortSignal) =>
    stiPatientOf(await departmentWorkspaceService.stiPatient(...of, undefined, signal));
  const loaded = useSpecialtyLoad(async signal => {
    const [catalogue, record] = await Promise.all([
      departmentWorkspaceService.stiCatalogue(departmentId, undefined, signal),
      readPatient(signal),
    ]);
    return { catalogue: stiCatalogueOf(catalogue), record };
  }, of);
  const writes = useClinicWrites({ reload: loaded, onChanged });
  const [held, setChosen] = useState<string>();
  // The visit that is open at first stays so when its review closes the episode: it is still to be signed.
  if (held === undefined && loaded.data) setChosen(shownVisit(loaded.data.record, '')?.visit._id ?? '');
  const chosen = held ?? '';
  const [isRegistering, setIsRegistering] = useState(false);
  const name = [enrolment.firstName, enrolment.lastName].filter(Boolean).join(' ') || 'Client';
  const localId = enrolment.mrn || enrolment.veltoId;
  const today = useToday();
  const choose = async (visitId: string) => {
    if (await mayLeave()) setChosen(visitId);
  };
  const addReview = async (episodeId: string) => {
    if (!(await mayLeave())) return;
    const answer = await writes.run(() =>
      departmentWorkspaceService.addStiReview(...of, episodeId, { visitDate: today }),
    );
    if (answer?.visitId) setChosen(asText(answer.visitId));
  };
  return (
    <div className="st">
      <ActionError of={writes} />
      <ClinicNotice text={writes.notice} onClose={() => writes.setNotice('')} />
      <Loaded from={loaded} failed="The record of this client could not be loaded.">
        {({ catalogue, record }) => {
          const client: StiClient = {
            departmentId,
            enrolmentId: enrolment._id,
            name,
            catalogue,
            record,
            canEdit,
            writes,
            read: readPatient,
          };
          const open = openEpisode(record);
          const shown = shownVisit(record, chosen);
          const unread = record.episodes
            .flatMap(({ visits }) => visits)
            .filter(each => !each.voided && each._id !== shown?.visit._id)
            .filter(({ labs }) => labs.some(({ needsReview }) => needsReview));
          const card = (episode: (typeof record.episodes)[number]) => (
            <StiEpisodeCard
              key={episode._id}
              client={client}
              episode={episode}
              shown={shown?.visit._id}
              onShow={visitId => void choose(visitId)}
            />
          );
          return (
            <div className="st">
              <ReturnedResults client={client} />
              <header className="st-head">
                <span>
                  {record.nuic ? 'UIC (NUIC)' : 'Client ID'} <code>{record.nuic || localId || '—'}</code>
                </span>
                <Tag color={open ? 'warning' : undefined} dot={Boolean(open)}>
                  {open ? 'Open episode' : 'No open episode'}
                </Tag>
                {canEdit && !open && !isRegistering && (
                  <Button onClick={() => setIsRegistering(true)}>+ New episode (first visit)</Button>
                )}
                {canEdit && open && (
                  <Button disabled={writes.busy} onClick={() => void addReview(open._id)}>
                    + Review visit
                  </Button>
                )}
              </header>
              {record.nuicApplies && !record.nuic && (
                <Alert color="yellow" icon={<IconAlertTriangle size={18} />} p="xs">
                  No national UIC (NUIC) issued for this client yet. You can open an episode now — the record
                  is keyed on the Velto ID ({localId || '—'}) — but issue the UIC from the patient record
                  (Patients → details) so Form SURV 3 carries it.
                </Alert>
              )}
              {record.dosesDue.length > 0 && (
                <Alert color={record.dosesDue.some(({ due }) => due < today) ? 'red' : 'blue'} p="xs">
                  Still due: {record.dosesDue.map(doseText).join(', ')}. Once given, it is marked as done
                  under Patients, Source & Follow-up.
                </Alert>
              )}
              {unread.map(each => (
                <Alert key={each._id} color="yellow" icon={<IconAlertTriangle size={18} />} p="xs">
                  A result of the visit of {formatDay(each.visitDate)} has to be checked.{' '}
                  <Button size="compact-xs" variant="white" onClick={() => void choose(each._id)}>
                    Open the visit
                  </Button>
                </Alert>
              ))}
              {isRegistering && (
                <StiRegistration
                  client={client}
                  onClose={() => setIsRegistering(false)}
                  onOpened={visitId => setChosen(visitId)}
                />
              )}
              {record.episodes.length === 0 && !isRegistering && (
                <Text c="dimmed">No STI episodes recorded for this client.</Text>
              )}
              {shown && (
                <Visit key={shown.visit._id} client={client} {...shown} onVoided={() => setChosen('')} />
              )}
              {record.episodes.map(card)}
            </div>
          );
        }}
      </Loaded>
    </div>
  );
}

/** Whoever opens a client finds the results that have come back, of every visit; nobody hears of a failure. */
function ReturnedResults({ client }: { client: StiClient }) {
  const { departmentId, enrolmentId, record, canEdit, writes } = client;
  const look = useRef(async () => {
    const waiting = record.episodes
      .flatMap(({ visits }) => visits)
      .filter(
        ({ voided, labs }) => !voided && labs.some(each => each.serviceRequestId && !each.observationId),
      );
    const answers = await Promise.all(
      waiting.map(({ _id }) =>
        departmentWorkspaceService
          .syncStiLabs(departmentId, enrolmentId, _id, {})
          .catch((): Partial<Fields> => ({})),
      ),
    );
    const all = (name: string) => answers.flatMap(answer => listOf(answer[name]));
    const found = { updated: all('updated'), needsReview: all('needsReview') };
    if (found.updated.length + found.needsReview.length === 0) return;
    await writes.reload();
    writes.setNotice(summariseLabSync(found));
  });
  const asked = useRef(false);
  useEffect(() => {
    if (!canEdit || asked.current) return;
    asked.current = true;
    void look.current();
  }, [canEdit]);
  return null;
}

function Visit(props: StiVisitProps) {
  const { visit, episode } = props;
  const isFirst = visit.visitKind === 'first';
  const stage = syphilisStageOf(visit);
  const result = visit.hct[0]?.finalResult;
  const parts = useMemo(() => examinedParts(visit.anogenitalExam), [visit]);
  const hasCharts = parts.length > 0 || stage !== '' || Boolean(result);
  return (
    <>
      <PageCard
        title={`${isFirst ? 'First visit' : 'Review visit'} · ${formatDay(visit.visitDate)}`}
        room="Visit"
        tools={<small className="gc-hint">Episode {episode.episodeNo}</small>}
      >
        {visit.voided && (
          <Alert color="red" mb="md">
            Voided: {visit.voidReason}
          </Alert>
        )}
        {visit.signedAt && (
          <Alert color="green" mb="md">
            Signed {formatDateTime(visit.signedAt)}.
          </Alert>
        )}
        {isFirst ? <StiFirstVisitForm {...props} /> : <StiReviewVisitForm {...props} />}
      </PageCard>
      {hasCharts && (
        <div className="st-charts">
          {parts.map(part => (
            <AnogenitalFindingsDiagram key={part} part={part} exam={visit.anogenitalExam} />
          ))}
          {stage && <SyphilisStagesChart active={stage} titre={visit.rprTitreNum} />}
          {result && <HivTestingAlgorithmChart result={result} />}
        </div>
      )}
    </>
  );
}
