import { arrangeDoses, reasonLabel } from '#areas/nursing/services/medicationAdministrationRules';
import { getNotedDoses, type PatientMedicines } from '#areas/nursing/services/medicationAdministrations';
import { asText } from '#core/kit/answers';
import { momentText, parseMoment, timeNow } from '#core/kit/dates';

const timeOf = (time: string | undefined) => parseMoment(time)?.getTime() ?? 0;

/** By order, what came of its last dose: "Last given 02:36", or "Held 02:36: nausea · last given 20:05". */
export function lastDoseTexts(
  { orders, sources }: PatientMedicines,
  patientId: string,
  now = timeNow().getTime(),
): ReadonlyMap<string, string> {
  const noted = getNotedDoses();
  const { toGive, later, asNeeded, recorded } = arrangeDoses(orders, { ...sources, noted }, patientId, now);
  const given = new Map<string, string>();
  const know = (orderId: string, time = '') => {
    if (timeOf(time) > timeOf(given.get(orderId))) given.set(orderId, time);
  };
  for (const { orderId, lastGivenAt } of [toGive, later, asNeeded, recorded].flat())
    know(orderId, lastGivenAt);
  // A medicine without a dose in this shift was given in an earlier one.
  for (const { medicationOrderId, ...view } of sources.view.medications ?? [])
    know(asText(medicationOrderId), asText('lastAdministeredAt' in view && view.lastAdministeredAt));

  const texts = new Map([...given].map(([orderId, time]) => [orderId, `Last given ${momentText(time)}`]));
  const notGiven = recorded
    .filter(({ record }) => record && record.outcome !== 'given' && record.state !== 'refused')
    .sort((a, b) => timeOf(a.record?.at) - timeOf(b.record?.at));
  for (const { orderId, record } of notGiven) {
    const last = given.get(orderId);
    if (!record || timeOf(record.at) < timeOf(last)) continue;
    const why = [record.reasonCode && reasonLabel(record.reasonCode), record.notes].filter(Boolean);
    const held = `${record.outcome === 'held' ? 'Held' : 'Not given'} ${momentText(record.at)}`;
    const reason = why.length > 0 ? `: ${why.join(', ')}` : '';
    texts.set(
      orderId,
      [`${held}${reason}`, last && `last given ${momentText(last)}`].filter(Boolean).join(' · '),
    );
  }
  return texts;
}
