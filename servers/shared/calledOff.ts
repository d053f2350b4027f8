import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { Request } from './laboratory';
import { hearersOf } from './laboratoryCriticals';
import { notify } from './notifications';
import { patientNow } from './patientNow';
import { tellsOfSexualHealth } from './referrals/scope';

interface News {
  title: string;
  text: string;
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
        message: `${String(patientName)}: ${news.text}`,
        type: news.type,
        priority: news.priority ?? 'normal',
        patientId,
        patientName,
        facilityId,
      });
}

export function tellOfTests(call: Call, request: Request & Row, title: string, why: string): void {
  const testName = (request.tests ?? []).map(test => test.testName).join(', ');
  const isNamed = testName !== '' && !tellsOfSexualHealth({ testName });
  const what = isNamed ? testName : `Request ${String(request.requestNumber)}`;
  const news = { title, text: `${what}. ${why}`, type: 'laboratory' };
  tellWhoWaits(call, request, request.requestingFacilityId, news);
}

/** Bells also ring at those who stand in, and treat nobody. */
export const medicineTold = (order: Row): string =>
  tellsOfSexualHealth(order) ? 'a medicine' : String(order.medicationName);
