import { Button, Menu } from '@mantine/core';
import { IconChevronDown } from '@tabler/icons-react';
import { type ComponentType, useState } from 'react';
import type { Fields } from '#core/kit/answers';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import type { MedicalDocumentProps } from '#ui/print/medical/MedicalDocumentDialog';

const own = (name: 'IncidentReportForm' | 'MedicalBillReportForm' | 'CasualtyReportForm') =>
  lazyDialog<MedicalDocumentProps>(() => import('../reports/reportForms').then(forms => forms[name]));
const known = (name: keyof typeof import('#ui/print/medical/medicalDocumentForms')) =>
  lazyDialog<MedicalDocumentProps>(() =>
    import('#ui/print/medical/medicalDocumentForms').then(forms => forms[name]),
  );

export const IncidentReportForm = own('IncidentReportForm');
export const MedicalBillReportForm = own('MedicalBillReportForm');
export const CasualtyReportForm = own('CasualtyReportForm');

const REPORTS: [label: string, Form: ComponentType<MedicalDocumentProps>][] = [
  ['Casualty report', CasualtyReportForm],
  ['Interim report', known('InterimReportForm')],
  ['Final report', known('FinalReportForm')],
  ['Trauma report', known('TraumaReportForm')],
  ['Critical incident report', IncidentReportForm],
  ['Medical certificate', known('MedicalCertificateForm')],
  ['Fitness to travel', known('FitnessToTravelForm')],
  ['Next of kin certificate', known('NextOfKinCertificateForm')],
  ['Surgeon operation log', known('SurgeonOpLogForm')],
  ['Medical bill', MedicalBillReportForm],
];

interface MedicalReportsMenuProps {
  patient: Fields;
  encounter?: Fields | null;
  admission?: Fields | null;
}

/** The formal papers that a doctor writes about a patient. */
export function MedicalReportsMenu({ patient, encounter, admission }: MedicalReportsMenuProps) {
  const [open, setOpen] = useState<(typeof REPORTS)[number]>();
  const [, Form] = open ?? [];
  return (
    <>
      <Menu position="bottom-end">
        <Menu.Target>
          <Button variant="default" rightSection={<IconChevronDown size={14} />}>
            Report
          </Button>
        </Menu.Target>
        <Menu.Dropdown>
          {REPORTS.map(entry => (
            <Menu.Item key={entry[0]} onClick={() => setOpen(entry)}>
              {entry[0]}
            </Menu.Item>
          ))}
        </Menu.Dropdown>
      </Menu>
      {Form && (
        <Form
          patient={patient}
          encounter={encounter}
          admission={admission}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}
