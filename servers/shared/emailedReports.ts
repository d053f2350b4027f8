import { sendMessage } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import { type Call, changesIn, checkRequired } from '#servers/kit/routes';
import { type Fields, needOwn } from '#servers/kit/table';

interface EmailedReports {
  /** The table in which the facility's schedules are kept. */
  schedules: string;
  needSupervisor: (call: Call) => void;
  /** Who gets every report, beside those that it is sent to. */
  copyTo?: (call: Call) => string | undefined;
}

/** What kitchen and workshop do alike with their reports: email one now, and keep when which is due to whom. */
export function emailedReports({ schedules, needSupervisor, copyTo }: EmailedReports) {
  const tableOf = (call: Call) => call.table(schedules);
  const need = (call: Call<'schedule'>) => needOwn(call, tableOf(call), call.params.schedule)._id;
  return {
    send(call: Call) {
      needSupervisor(call);
      checkRequired(call.body, ['recipients', 'subject']);
      const { recipients, subject, message } = call.body as { recipients: string[] } & Fields;
      if (recipients.length === 0) refuse(400, 'Add at least one email address');
      const copy = copyTo?.(call);
      for (const to of new Set([...recipients, ...(copy ? [copy] : [])]))
        sendMessage(call.world, { to, subject: String(subject), text: String(message ?? '') });
      return { sent: recipients.length };
    },
    list(call: Call) {
      needSupervisor(call);
      return tableOf(call).by('facilityId' as '_id', call.facilityId);
    },
    add(call: Call) {
      needSupervisor(call);
      checkRequired(call.body, ['report', 'cadence', 'at', 'recipients']);
      return tableOf(call).add({ ...call.body, facilityId: call.facilityId });
    },
    update(call: Call<'schedule'>) {
      needSupervisor(call);
      return tableOf(call).update(need(call), changesIn(call));
    },
    remove(call: Call<'schedule'>) {
      needSupervisor(call);
      tableOf(call).remove(need(call));
    },
  };
}
