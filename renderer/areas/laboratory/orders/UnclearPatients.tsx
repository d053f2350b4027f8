import { Box, Button, Text } from '@mantine/core';
import { useState } from 'react';
import { dateOnly, formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import type { LabPatient } from '../services/labPatientsService';
import { joinRecord, listUnclearPatients, registerAsNew, whoMayBe } from '../services/patientsToRegister';
import { matchName, type PatientMatch } from './lookupRules';
import { PatientMatches } from './PatientMatches';

const bornOn = ({ dateOfBirth }: LabPatient) => formatDay(dateOnly(dateOfBirth), 'short', 'unknown');
const factsOf = (patient: LabPatient) =>
  [`Born ${bornOn(patient)}`, patient.phoneNumber, patient.village].filter(Boolean).join(' · ');

/** Walk-ins whom the health records have not taken: no hospital finds their results until somebody says who they are. */
export function UnclearPatients() {
  const [asked, ask] = useState<LabPatient>();
  const patients = useLoaded({ load: listUnclearPatients, changes: ['lab-patients'] });
  // An open question stays with its error, also where a colleague has answered it.
  if (!asked && !patients.error && !patients.data?.length) return null;
  return (
    <Box mb="md">
      <PageCard
        title="Not in the health records yet"
        flush
        tools={<Text size="sm">No hospital finds their results until somebody says who they are.</Text>}
      >
        <Loaded from={patients} failed="The patients who are not in the health records could not be loaded.">
          {rows => (
            <Rows label="Patients who are not in the health records" rows={rows} pageSize={5}>
              {patient => (
                <Row key={patient._id} title={matchName(patient)} detail={factsOf(patient)}>
                  <Button size="xs" onClick={() => ask(patient)}>
                    Say who it is
                  </Button>
                </Row>
              )}
            </Rows>
          )}
        </Loaded>
        {asked && <WhoIsIt patient={asked} list={patients} onClose={() => ask(undefined)} />}
      </PageCard>
    </Box>
  );
}

interface WhoIsItProps {
  patient: LabPatient;
  /** Where the patient stands until then. */
  list: Pick<LoadedState<unknown>, 'reload'>;
  onClose: () => void;
}

function WhoIsIt({ patient, list, onClose }: WhoIsItProps) {
  const name = matchName(patient);
  const prompt = usePrompt();
  const alike = useLoaded({ choice: [patient._id], load: () => whoMayBe(patient._id) });
  const options = {
    reload: list,
    done: `${name} is in the health records`,
    onDone: onClose,
    // Of a lost answer the list tells whether it was done.
    onFailed: () => void Promise.all([alike.reload(), list.reload()]),
  };
  const join = useAction((veltoId: string) => joinRecord(patient._id, veltoId), options);
  const register = useAction(
    () =>
      registerAsNew(
        patient._id,
        (alike.data ?? []).map(({ veltoId }) => veltoId),
      ),
    options,
  );
  const askToJoin = async (match: PatientMatch) => {
    const isSame = await prompt.confirm({
      title: 'Is this the same person?',
      message: `Registered here: ${name}, born ${bornOn(patient)}. In the health records: ${matchName(match)}, born ${bornOn(match)}. The results go into that record, and nobody can take them out again.`,
      confirmLabel: 'This is the same person',
      cancelLabel: 'Not the same',
      danger: true,
    });
    if (isSame) await join.run(match.veltoId);
  };
  const busy = join.busy || register.busy;
  return (
    <Dialog
      title={`Who is ${name}?`}
      sub={factsOf(patient)}
      size={720}
      onClose={onClose}
      busy={busy}
      foot={
        <Button
          variant={alike.data?.length ? 'default' : 'filled'}
          loading={register.busy}
          disabled={!alike.data || busy}
          onClick={() => register.run()}
        >
          {alike.data?.length ? 'None of them: register' : 'Register in the health records'}
        </Button>
      }
    >
      <ActionError of={join} />
      <ActionError of={register} />
      <Loaded
        from={alike}
        failed="The health records could not be searched."
        empty={<Text size="sm">The health records know nobody like this.</Text>}
      >
        {matches => (
          <PatientMatches
            label="In the health records"
            matches={matches}
            busy={busy}
            takeLabel="Same person"
            onTake={match => void askToJoin(match)}
          />
        )}
      </Loaded>
    </Dialog>
  );
}
