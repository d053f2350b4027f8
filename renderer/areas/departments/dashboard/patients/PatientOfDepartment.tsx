/*
 * Shows one enrolment under a row of tabs: the parts of the department's record that the user's
 * access makes visible, then the clinical record. EnrolmentPanel gets the ids and hands the
 * enrolment and a reload to the function inside it, which picks the view for the chosen tab.
 */
import { Tabs } from '@mantine/core';
import { useState } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { mayLeave } from '#ui/dialogs/unsaved';
import { EnrolmentRecord } from '../../record/EnrolmentRecord';
import type { MyDepartment } from '../../services/workspace/access';
import { type EnrolledPatient, EnrolmentPanel } from '../../shared/EnrolmentPanel';
import { mayEdit, tabLabel, visibleTabs } from '../../shared/workspaceRules';
import type { RecordTab } from '../../vocabulary';
import { ClinicalRecord } from './ClinicalRecord';

interface PatientOfDepartmentProps {
  department: MyDepartment;
  enrolmentId: string;
  user: StoredSessionUser;
  onClose: () => void;
  onOpenPatient: (patient: EnrolledPatient) => void;
}

/**
 * "record" is not a part of the department's record, so EnrolmentPanel is given undefined in its
 * place.
 */
type Tab = RecordTab | 'record';

/** One patient beside the list: what the department keeps of them, part by part, then the clinical record. */
export function PatientOfDepartment(props: PatientOfDepartmentProps) {
  const { department, enrolmentId, user, onClose, onOpenPatient } = props;
  const { _id: departmentId, access, state, specialtyModule } = department;
  const parts = visibleTabs(access);
  // Whoever opens a patient here most often has to reach them.
  const [tab, setTab] = useState<Tab>(parts.includes('followup') ? 'followup' : (parts[0] ?? 'record'));
  // The tab changes only once mayLeave has agreed; after a refusal the old one stays chosen,
  // because `tab` is what the row of tabs shows. Pressing the current tab asks nothing.
  const choose = async (next: string | null) => {
    if (next && next !== tab && (await mayLeave())) setTab(next as Tab);
  };
  // EnrolmentRecord is keyed by the tab, so each part starts with state of its own instead of
  // inheriting the last one's. A change in it reloads the enrolment through `onChanged`.
  return (
    <EnrolmentPanel
      departmentId={departmentId}
      enrolmentId={enrolmentId}
      tab={tab === 'record' ? undefined : tab}
      onClose={onClose}
      onOpenPatient={onOpenPatient}
      tabs={
        <Tabs value={tab} onChange={next => void choose(next)} className="dpa-tabs">
          <Tabs.List>
            {parts.map(part => (
              <Tabs.Tab key={part} value={part}>
                {tabLabel(part, specialtyModule)}
              </Tabs.Tab>
            ))}
            <Tabs.Tab value="record">Clinical record</Tabs.Tab>
          </Tabs.List>
        </Tabs>
      }
    >
      {(enrolment, reload) =>
        tab === 'record' ? (
          <ClinicalRecord departmentId={departmentId} enrolment={enrolment} />
        ) : (
          <EnrolmentRecord
            key={tab}
            tab={tab}
            departmentId={departmentId}
            enrolment={enrolment}
            canEdit={mayEdit({ ...access, state }, tab)}
            user={user}
            specialtyModule={specialtyModule}
            onChanged={reload}
          />
        )
      }
    </EnrolmentPanel>
  );
}
