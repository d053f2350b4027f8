/*
 * Gives the patient's chart its two pieces of research: a section with a patient's research panel,
 * and a line of trial alerts. Both leave through the exported parts object, and the module
 * declaration adds the alerts' props to the shared list of views, so that they are type-checked.
 * Who gets them depends on the role of the current user, and their components are imported lazily.
 */
import { Box } from '@mantine/core';
import type { PatientParts } from '#areas/patients/services/patientParts';
import { getUserRoleGroups, type RoleGroup } from '#core/access/accessControl';
import { getCurrentUser } from '#core/session/sessionStore';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { isResearchActive } from '#ui/shell/shellSlots';
import type { TrialAlertProps } from './clinical/ClinicalTrialAlertBanner';
import { useResearchContext } from './shared/useResearchContext';

declare module '#areas/patients/services/patientParts' {
  interface PatientViews {
    /** Under the patient's bar: trials that they might fit. */
    trialAlerts: TrialAlertProps;
  }
}

const Panel = lazyDialog(() =>
  import('./clinical/PatientResearchPanel').then(module => module.PatientResearchPanel),
);
const Alerts = lazyDialog(() =>
  import('./clinical/ClinicalTrialAlertBanner').then(module => module.ClinicalTrialAlertBanner),
);

/**
 * The user is read at every call, so call it from within callbacks: run once at import, it would
 * keep the answer for whoever was signed in then.
 */
const isOneOf = (...wanted: RoleGroup[]) => {
  const groups = getUserRoleGroups(getCurrentUser());
  return wanted.some(group => groups.has(group));
};

/** Alerts come when the chart is long in use: their line is kept free, so that nothing moves under the pointer. */
function TrialAlerts(props: TrialAlertProps) {
  const { active, loading } = useResearchContext();
  // Until the context has loaded, isResearchActive() answers in place of `active`. Otherwise the
  // line would be missing at first and push the chart down later.
  if (!(loading ? isResearchActive() : active)) return null;
  return (
    <Box mih={26} mt={-10} mb={6}>
      <Alerts {...props} />
    </Box>
  );
}

export const parts: PatientParts = {
  sections: [
    {
      id: 'research',
      label: 'Research',
      group: 'care',
      offered: () => isResearchActive() && isOneOf('doctor', 'nurse'),
      draw: ({ patientId }) => <Panel patientId={patientId} />,
    },
  ],
  views: {
    trialAlerts: props => (isOneOf('doctor') ? <TrialAlerts {...props} /> : null),
  },
};
