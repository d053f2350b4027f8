/*
 * Doctors ask for pictures or cancel them, radiologists take and report them, and the promises
 * then read the stored records to see whether anything was lost, doubled or charged twice. Each
 * act reads fresh rows, picks one and ends early if there is none; otherwise it writes inside a
 * press, which names the deed. The text that a press callback receives is saved as the clinical
 * indication or in the findings, and the promises look for it there. A promise gives back one
 * sentence for what it finds broken and nothing for what is in order.
 */
import { imagingRequestsService } from '#areas/laboratory/services/imagingRequestsService';
import { patientService } from '#areas/patients/services/patientService';
import { idOf } from '#core/kit/answers';
import type { DayPart } from '../dayPart';

interface Request {
  _id: string;
  status: string;
  clinicalIndication: string;
  findings?: string;
  performedAt?: string;
}
/**
 * A charge without a sourceId matches no picture, and one without a status counts as live, since
 * only 'cancelled' is filtered out.
 */
interface Charge {
  sourceId?: string;
  category?: string;
  status?: string;
}

/**
 * With the g flag, match gives back whole marks and no details, so 'm1x2\nm-3x4' becomes two
 * entries. It gives null when there are none, hence the empty list.
 */
const marksIn = (text = '') => text.match(/m-?\d+x\d+/g) ?? [];

export default {
  acts: {
    'asks for a picture': {
      by: 'doctor',
      often: 2,
      async act({ pick, press }) {
        const patientId = idOf(pick((await patientService.getAll({ limit: 100 })).rows));
        if (!patientId) return;
        const study = { modality: 'x_ray', bodyPart: 'Chest', priority: 'routine' };
        await press(
          'ask for a picture',
          clinicalIndication =>
            imagingRequestsService.createRequest({ ...study, patientId, clinicalIndication }),
          { patientId },
        );
      },
    },
    'takes a picture': {
      by: 'radiologist',
      often: 2,
      async act({ pick, press, think }) {
        const { rows } = await imagingRequestsService.getRequests({ limit: 100 });
        // The choice is made before the pause, so somebody else may have taken or cancelled the
        // same picture by the time of the press.
        const id = idOf(pick(rows.filter(({ status }) => status === 'requested')));
        if (!id) return;
        await think();
        await press('take a picture', () => imagingRequestsService.markPerformed(id), { id });
      },
    },
    'gives a picture up': {
      by: 'doctor',
      async act({ pick, press, think }) {
        const { rows } = await imagingRequestsService.getRequests({ limit: 100 });
        // Draws from the same requested pictures as the radiologist's act, so that cancelling and
        // taking can meet on one request.
        const id = idOf(pick(rows.filter(({ status }) => status === 'requested')));
        if (!id) return;
        await think();
        await press('cancel a picture', () => imagingRequestsService.cancelRequest(id), { id });
      },
    },
    'reports a picture, or adds to a report': {
      by: 'radiologist',
      often: 3,
      async act({ pick, press, think }) {
        const { rows } = await imagingRequestsService.getRequests({ limit: 100 });
        // The template turns a missing status into the text 'undefined', which matches neither of
        // the two.
        const request = pick(rows.filter(({ status }) => ['in_progress', 'reported'].includes(`${status}`)));
        if (!request) return;
        const id = idOf(request);
        // Earlier findings are sent along with the new mark, because the promise looks for the
        // marks of former reports too. Findings of 'm1x2' and a new mark 'm3x4' go out as
        // 'm1x2\nm3x4'.
        const signed = request.status === 'reported' ? `${String(request.findings)}\n` : '';
        await think();
        await press(
          'report a picture',
          mark => imagingRequestsService.addReport(id, { findings: `${signed}${mark}`, impression: 'Clear' }),
          { id },
        );
      },
    },
  },

  promises: {
    'a picture that was asked for stands in the list once': {
      async broken({ records, deeds, once }) {
        const requests = await records<Request>('imaging-requests');
        return once(
          deeds('ask for a picture'),
          requests.map(({ clinicalIndication }) => clinicalIndication),
        );
      },
    },
    'what was reported of a picture stays': {
      async broken({ records, deeds, once }) {
        // One request can hold several marks, one for each addition, so they are flattened into a
        // single list before the comparison. The second check needs no deeds: findings without a
        // performedAt are wrong whoever wrote them.
        const requests = await records<Request>('imaging-requests');
        return [
          ...once(
            deeds('report a picture'),
            requests.flatMap(({ findings }) => marksIn(findings)),
          ),
          ...requests
            .filter(({ findings, performedAt }) => findings && !performedAt)
            .map(({ _id }) => `${_id} was reported and never taken`),
        ];
      },
    },
    'no picture is charged twice': {
      async broken({ records }) {
        const charges = (await records<Charge>('charge-items')).filter(
          ({ status }) => status !== 'cancelled',
        );
        // Without a visit there is no bill to put it on.
        return (await records<Request>('imaging-requests')).flatMap(({ _id }) => {
          // Two live charges with this picture as their source are reported; one live and one
          // cancelled count as 1 and pass.
          const count = charges.filter(({ sourceId }) => sourceId === _id).length;
          return count < 2 ? [] : [`picture ${_id} has ${count} charges`];
        });
      },
    },
  },
} satisfies DayPart;
