/*
 * Offers the formal papers about a patient in a menu and opens the chosen one as a dialog. The
 * chosen entry is the only state held here: it decides which form is drawn and what is loaded.
 * Nothing is fetched before a choice; then the patient's stays are read, and for the casualty
 * report the emergency visits too. The form waits until these loads are no longer running, and
 * closing it clears the choice.
 */
import { Button, Menu } from '@mantine/core';
import { IconChevronDown } from '@tabler/icons-react';
import { type ComponentType, useState } from 'react';
import { isOpenEdVisit } from '#areas/emergency/services/emergencyRules';
import { emergencyService } from '#areas/emergency/services/emergencyService';
import type { EmergencyVisit } from '#areas/emergency/services/emergencyVisit';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import { isActiveStay, type Stay } from '#areas/inpatient/services/stay';
import { isPatientDeceased } from '#areas/patients/shared/patientState';
import { type Fields, idOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import type { MedicalDocumentProps } from '#ui/print/medical/MedicalDocumentDialog';
import type { DocumentStay } from '#ui/print/medical/medicalDocument';

/**
 * The import in the parameter's type only checks the name against the module; its code is loaded
 * by the import() in the function that lazyDialog is given.
 */
const own = (name: keyof typeof import('../reports/reportForms')) =>
  lazyDialog<MedicalDocumentProps>(() => import('../reports/reportForms').then(forms => forms[name]));
const known = (name: keyof typeof import('#ui/print/medical/medicalDocumentForms')) =>
  lazyDialog<MedicalDocumentProps>(() =>
    import('#ui/print/medical/medicalDocumentForms').then(forms => forms[name]),
  );

export const IncidentReportForm = own('IncidentReportForm');
export const MedicalBillReportForm = own('MedicalBillReportForm');
/**
 * The menu recognises the casualty report by comparing the chosen form with this constant, so
 * REPORTS has to hold this same component, or the emergency visits would not be loaded.
 */
export const CasualtyReportForm = own('CasualtyReportForm');

/**
 * The label is also the key of the menu item and what AFTER_DEATH filters by, so it has to be
 * unique.
 */
const REPORTS: [label: string, Form: ComponentType<MedicalDocumentProps>][] = [
  ['Casualty report', CasualtyReportForm],
  ['Interim report', known('InterimReportForm')],
  ['Final report', own('FinalReportForm')],
  ['Trauma report', known('TraumaReportForm')],
  ['Critical incident report', IncidentReportForm],
  ['Medical certificate', known('MedicalCertificateForm')],
  ['Fitness to travel', known('FitnessToTravelForm')],
  ['Next of kin certificate', known('NextOfKinCertificateForm')],
  ['Surgeon operation log', known('SurgeonOpLogForm')],
  ['Medical bill', MedicalBillReportForm],
];
/** Nobody certifies that somebody who has died is unfit for work, or fit to travel. */
const OF_THE_LIVING = ['Medical certificate', 'Fitness to travel'];
/**
 * Whoever rewords one of these two labels in REPORTS has to do so in OF_THE_LIVING as well, or the
 * paper is offered after death. Ten entries less two, plus the mortality report, make nine.
 */
const AFTER_DEATH: typeof REPORTS = [
  ['Mortality report', known('MortalityReportForm')],
  ...REPORTS.filter(([label]) => !OF_THE_LIVING.includes(label)),
];

/** The present stay, else the last one, as papers read it. */
function lastStay(stays: readonly Stay[]): DocumentStay | null {
  // toSorted leaves the given list as it is. The dates are compared as text, which puts the newest
  // first if they are written year first: "2024-03-02" comes before "2024-02-28". An empty list
  // leaves newest undefined.
  const [newest] = stays.toSorted((a, b) => b.admissionDate.localeCompare(a.admissionDate));
  // An active stay wins even over one with a later admission date.
  const stay = stays.find(isActiveStay) ?? newest;
  if (!stay) return null;
  // An empty provisional diagnosis also gives way to the reason for admission, which ?? would not
  // do.
  const admittingDiagnosis = stay.provisionalDiagnosis || stay.admissionReason;
  const { _id, admissionDate, dischargeDate, ward } = stay;
  // Until there is a final diagnosis, both fields carry the admitting one.
  const diagnosis = stay.finalDiagnosis || admittingDiagnosis;
  return { _id, admissionDate, dischargeDate, ward, admittingDiagnosis, diagnosis };
}

/** What a casualty report is about: the visit of now, else the last one. */
function lastEmergency(visits: readonly EmergencyVisit[]): Fields | null {
  const [newest] = visits.toSorted((a, b) => b.arrivalDate.localeCompare(a.arrivalDate));
  // As with stays, an open visit goes before a newer one that is closed.
  const visit = visits.find(isOpenEdVisit) ?? newest;
  return visit ? { ...visit } : null;
}

interface MedicalReportsMenuProps {
  patient: Fields;
  encounter?: Fields | null;
  /**
   * Used where the loaded stays yield none.
   */
  admission?: DocumentStay | null;
}

/** The formal papers that a doctor writes about a patient. */
export function MedicalReportsMenu({ patient, encounter, admission }: MedicalReportsMenuProps) {
  // The whole entry is kept, not just its form: React would call a bare function component as an
  // updater instead of storing it.
  const [open, setOpen] = useState<(typeof REPORTS)[number]>();
  // Before a choice Form is undefined, which holds back both loads and the dialog.
  const [, Form] = open ?? [];
  const patientId = idOf(patient);
  const stay = useLoaded({
    choice: [patientId],
    when: Form !== undefined && patientId !== '',
    load: async signal => lastStay(await inpatientAdmissionsService.getByPatient(patientId, {}, signal)),
    every: 0,
  });
  const isCasualty = Form === CasualtyReportForm;
  const emergency = useLoaded({
    choice: [patientId],
    when: isCasualty && patientId !== '',
    // Closed visits have to be asked for too, since lastEmergency falls back on them when none is
    // open.
    load: async signal => lastEmergency(await emergencyService.getAll({ patientId, status: 'all' }, signal)),
    every: 0,
  });
  return (
    <>
      <Menu position="bottom-end">
        <Menu.Target>
          <Button variant="default" rightSection={<IconChevronDown size={14} />}>
            Report
          </Button>
        </Menu.Target>
        <Menu.Dropdown>
          {(isPatientDeceased(patient) ? AFTER_DEATH : REPORTS).map(entry => (
            <Menu.Item key={entry[0]} onClick={() => setOpen(entry)}>
              {entry[0]}
            </Menu.Item>
          ))}
        </Menu.Dropdown>
      </Menu>
      {Form && !stay.loading && !(isCasualty && emergency.loading) && (
        <Form
          patient={patient}
          encounter={(isCasualty && emergency.data) || encounter}
          admission={stay.data ?? admission}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}
