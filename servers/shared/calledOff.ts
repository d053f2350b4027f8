import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { treats } from './carers';
import type { Request } from './laboratory';
import { hearersOf, hospitalOf } from './laboratoryCriticals';
import { notify } from './notifications';
import { patientNow } from './patientNow';
import { tellsOfSexualHealth } from './referrals/scope';

interface News {
  title: string;
  text: string;
  /** For whoever stands in and treats nobody. */
  toOthers?: string;
  type: string;
  priority?: string;
}

/** Whoever waits for a test, a picture, blood or a medicine hears that it comes later or not at all. */
export function tellWhoWaits(call: Call, request: Row, facilityId: unknown, news: News): void {
  const { patientId } = request;
  if (!patientId || !facilityId) return;
  const { patientName } = patientNow(call, patientId, facilityId);
  for (const hearer of hearersOf(call, request, facilityId))
    if (hearer !== call.user._id)
      notify(call, hearer, {
        title: news.title,
        message: `${String(patientName)}: ${treats(call, hearer) ? news.text : (news.toOthers ?? news.text)}`,
        type: news.type,
        priority: news.priority ?? 'normal',
        patientId,
        patientName,
        facilityId,
      });
}

export function tellOfTests(call: Call, request: Request & Row, title: string, why: string): void {
  const testName = (request.tests ?? []).map(test => test.testName).join(', ');
  const number = `Request ${String(request.requestNumber)}`;
  tellWhoWaits(call, request, hospitalOf(call, request), {
    title,
    text: `${testName || number}. ${why}`,
    toOthers: `${testName && !tellsOfSexualHealth({ testName }) ? testName : number}. ${why}`,
    type: 'laboratory',
  });
}

/** Which medicines come later or not at all: whoever treats the patient has to know, for the others some have no name. */
export function tellOfMedicines(
  call: Call,
  orders: readonly [Row, ...Row[]],
  facilityId: unknown,
  title: string,
  why: string,
): void {
  const listed = (nameOf: (order: Row) => string) => `${[...new Set(orders.map(nameOf))].join(', ')}: ${why}`;
  tellWhoWaits(call, orders[0], facilityId, {
    title,
    text: listed(order => String(order.medicationName)),
    toOthers: listed(order => (tellsOfSexualHealth(order) ? 'a medicine' : String(order.medicationName))),
    type: 'prescription',
    priority: 'high',
  });
}
