import { createContext, useContext } from 'react';
import type { StiCatalogue, StiEpisode, StiPatientRecord, StiVisit } from '../services/stiRecords';
import type { ClinicWrites } from '../shared/useClinicWrites';

/** The client whose panel is open, with what every part of it needs. */
export interface StiClient {
  departmentId: string;
  enrolmentId: string;
  name: string;
  catalogue: StiCatalogue;
  record: StiPatientRecord;
  canEdit: boolean;
  writes: ClinicWrites;
  /** The record as its server has it now. */
  read: () => Promise<StiPatientRecord>;
}

export interface StiVisitProps {
  client: StiClient;
  episode: StiEpisode;
  visit: StiVisit;
  /** After it was marked as entered in error. */
  onVoided: () => void;
}

/** The form's own inputs are drawn by the renderer, which hands them no more than their value. */
export const StiVisitContext = createContext<Pick<StiVisitProps, 'client' | 'episode' | 'visit'> | undefined>(
  undefined,
);

export function useStiVisit() {
  const visit = useContext(StiVisitContext);
  if (!visit) throw new Error('This stands inside an STI visit only.');
  return visit;
}

/** A visit is written to as long as it is open, and its episode too. */
export const isLocked = ({
  client,
  episode,
  visit,
}: Pick<StiVisitProps, 'client' | 'episode' | 'visit'>): boolean =>
  !client.canEdit || visit.signedAt !== '' || visit.voided || episode.status !== 'open';

/** Results come days after the visit was signed, and after its episode was closed: they are still taken. */
export const takesResults = ({ client, visit }: Pick<StiVisitProps, 'client' | 'visit'>): boolean =>
  client.canEdit && !visit.voided;

/** The visit as it is by now, for whoever is about to write to it. */
export async function visitNow({
  client,
  visit,
}: Pick<StiVisitProps, 'client' | 'visit'>): Promise<StiVisit> {
  const { episodes } = await client.read();
  const found = episodes.flatMap(({ visits }) => visits).find(({ _id }) => _id === visit._id);
  if (!found) throw new Error('This visit is no longer there.');
  return found;
}

export async function episodeNow({
  client,
  episode,
}: Pick<StiVisitProps, 'client' | 'episode'>): Promise<StiEpisode> {
  const found = (await client.read()).episodes.find(({ _id }) => _id === episode._id);
  if (!found) throw new Error('This episode is no longer there.');
  return found;
}
