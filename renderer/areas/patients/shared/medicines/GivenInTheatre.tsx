import { Alert } from '@mantine/core';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { momentOfDose, type TheatreMedicines } from '#areas/theatre/services/dosesInTheatre';
import { wordedDose } from '#core/clinical/medicineFacts';
import { momentText } from '#core/kit/dates';
import { useGivenInTheatre } from './useGivenInTheatre';

function textOf({ agents, booking }: TheatreMedicines, zone: string | undefined): string {
  if (!agents) return 'What was given could not be loaded. Ask before you give a painkiller or a sedative.';
  if (agents.length === 0)
    return 'Nobody has written down yet what was given. Ask before you give a painkiller or a sedative.';
  return agents
    .map(agent => ({ ...agent, at: momentOfDose(agent.time, booking, zone) }))
    .sort((a, b) => (a.at?.getTime() ?? Infinity) - (b.at?.getTime() ?? Infinity) || 0)
    .map(({ drug, dose, route, at, time }) =>
      [drug, wordedDose(dose), route, at ? momentText(at) : time ? `(time unclear: ${time})` : '(no time)']
        .filter(Boolean)
        .join(' '),
    )
    .join(' · ');
}

/** Beside a patient's medicines: what they had during an operation since yesterday, which no order knows of. */
export function GivenInTheatre({ patientId }: { patientId: string }) {
  const { data, error } = useGivenInTheatre(patientId);
  const zone = useRosterZone();
  if (error && !data)
    return (
      <Alert color="yellow" mb="sm" py="xs" role="status">
        Whether something was given in theatre could not be loaded.
      </Alert>
    );
  return data?.map(each => (
    <Alert
      key={each.booking._id}
      color="yellow"
      mb="sm"
      py="xs"
      role="status"
      title={`Given in theatre: ${each.booking.procedureNameSnapshot || 'operation'}`}
    >
      {textOf(each, zone)}
    </Alert>
  ));
}
