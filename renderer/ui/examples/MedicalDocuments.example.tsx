import { Box, Button } from '@mantine/core';
import { type ComponentType, useState } from 'react';
import type { MedicalDocumentProps } from '#ui/print/medical/MedicalDocumentDialog';
import * as forms from '#ui/print/medical/medicalDocumentForms';
import { samplePatients } from './samplePatients';

const [sample] = samplePatients(1);
const patient = { ...sample, _id: sample?.id, dateOfBirth: '1968-04-02', gender: 'Female' };
const admission = {
  _id: 'a1',
  admissionDate: '2026-03-01',
  ward: 'Surgical Ward',
  diagnosis: 'Appendicitis',
};

/** Each is mounted by the screen that opens it. */
const opened = (Form: ComponentType<MedicalDocumentProps>) =>
  function MedicalDocument() {
    const [isOpen, setIsOpen] = useState(true);
    return (
      <Box p="lg">
        <Button onClick={() => setIsOpen(true)}>New document</Button>
        {isOpen && <Form patient={patient} admission={admission} onClose={() => setIsOpen(false)} />}
      </Box>
    );
  };

export const MedicalCertificate = opened(forms.MedicalCertificateForm);
export const TraumaReport = opened(forms.TraumaReportForm);
export const InterimReport = opened(forms.InterimReportForm);
export const FinalReport = opened(forms.FinalReportForm);
export const FitnessToTravel = opened(forms.FitnessToTravelForm);
export const NextOfKinCertificate = opened(forms.NextOfKinCertificateForm);
export const SurgeonOperationLog = opened(forms.SurgeonOpLogForm);
