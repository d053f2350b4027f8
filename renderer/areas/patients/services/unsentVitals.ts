import { noteDeviceAnswer } from '#core/http/deviceAnswers';
import { type Fields, isRecord } from '#core/kit/answers';
import { db, isRefused, promptly } from '#core/offline/database';
import { serverIdOf } from './patientReads';

/** A reading that waits on this device, in the shape of the server's. */
export interface UnsentReading extends Fields {
  _id: string;
  kind: string;
  recordedAt: string;
  _isLocal: true;
}

const readingValue = (body: Fields): unknown =>
  body.systolic === undefined
    ? (body.level ??
      body.rate ??
      body.temperature ??
      body.saturation ??
      body.score ??
      body.weight ??
      body.height)
    : `${body.systolic}/${body.diastolic ?? '?'}`;

/** What was measured while the server was out of reach, oldest first: staff must see it, or they measure again. */
export async function unsentVitals(patientId: string): Promise<UnsentReading[]> {
  const ids = [patientId, await serverIdOf(patientId)].filter(id => id !== undefined);
  const starts = ids.map(id => `/patient-vitals/${encodeURIComponent(id)}/`);
  const found = db.syncQueue
    .orderBy('timestamp')
    .filter(
      row => row.source === 'ehr' && !isRefused(row) && starts.some(start => row.endpoint.startsWith(start)),
    )
    .toArray();
  const rows = await promptly(found, 8_000).catch(() => {
    // Something may wait that nobody can see: what is shown then is no more than a copy.
    noteDeviceAnswer({});
    return [];
  });
  return rows.map(row => {
    const body = isRecord(row.data) ? row.data : {};
    return {
      ...body,
      _id: `unsent_${row.id}`,
      kind: row.endpoint.split('/')[3] ?? '',
      value: readingValue(body),
      patientId,
      recordedAt: String(body.recordedAt ?? new Date(row.timestamp).toISOString()),
      _isLocal: true,
    };
  });
}
