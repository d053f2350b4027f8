import { departmentWorkspaceService } from './departmentWorkspaceService';

/** An attempt to reach somebody. Nothing is chosen at first: one press must not record a missing patient as found. */
export const contactAttempt = (departmentId: string, enrolmentId: string) => ({
  first: { channel: '', outcome: '', notes: '' },
  check: ({ channel, outcome }: { channel: string; outcome: string }) => ({
    ...(!channel && { channel: 'How did you try?' }),
    ...(!outcome && { outcome: 'What happened?' }),
  }),
  save: ({ channel, outcome, notes }: { channel: string; outcome: string; notes: string }) =>
    departmentWorkspaceService.createContactLog(departmentId, enrolmentId, {
      channel,
      outcome,
      notes: notes.trim() || undefined,
    }),
});
