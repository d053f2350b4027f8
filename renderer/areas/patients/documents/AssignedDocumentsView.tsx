import { Button, Stack } from '@mantine/core';
import { useState } from 'react';
import type { Fields } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { MyAssignedDocumentsPage } from '#ui/documents/assigned/MyAssignedDocumentsPage';
import { DocumentViewerModal } from '#ui/documents/viewer/DocumentViewerModal';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { patientName, patientNumber } from '#ui/people/patientFacts';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import { isReceptionist } from '#ui/shell/adminNavRules';
import type { ScreenProps } from '#ui/shell/screen';
import { type PreviousUpload, previousUploadsService } from '../services/previousUploadsService';
import { usePatientRecord } from '../services/usePatientRecord';
import { uploadFacts } from '../uploads/uploadRules';

/** What colleagues have shared with the person signed in: tables read from scans, and files about patients. */
export function AssignedDocumentsView({
  opensPatients = true,
  ...props
}: ScreenProps & { opensPatients?: boolean }) {
  return (
    <AdminDashboardShell
      {...props}
      activePage="myAssignedDocuments"
      breadcrumbItems={['My Assigned Documents']}
    >
      <Stack gap="md">
        <div>
          <MyAssignedDocumentsPage receptionistMode={isReceptionist(props.user)} />
        </div>
        <PatientFiles
          onOpenPatient={opensPatients ? patient => props.onNavigate('patientDetails', patient) : undefined}
        />
      </Stack>
    </AdminDashboardShell>
  );
}

type OpenPatient = (patient: Fields) => void;

function PatientFiles({ onOpenPatient }: { onOpenPatient: OpenPatient | undefined }) {
  const [open, setOpen] = useState<PreviousUpload>();
  const files = useLoaded({ changes: ['previousUploads'], load: previousUploadsService.myAssignments });
  // Most people have none, and need no card that says so.
  if (!files.error && !files.data?.length) return null;
  return (
    <PageCard title="Files about patients" flush>
      <Loaded from={files} failed="The files that were shared with you could not be loaded.">
        {rows => (
          <Rows label="Files about patients" rows={rows} pageSize={25}>
            {file => (
              <FileRow key={file.id} file={file} onOpen={() => setOpen(file)} onOpenPatient={onOpenPatient} />
            )}
          </Rows>
        )}
      </Loaded>
      {open && <DocumentViewerModal attachment={open} onClose={() => setOpen(undefined)} />}
    </PageCard>
  );
}

interface FileRowProps {
  file: PreviousUpload;
  onOpen: () => void;
  onOpenPatient: OpenPatient | undefined;
}

function FileRow({ file, onOpen, onOpenPatient }: FileRowProps) {
  const { data: patient } = usePatientRecord(file.patientId ?? '');
  const whose = patient && [patientName(patient), patientNumber(patient)].filter(Boolean).join(' · ');
  return (
    <Row
      title={file.fileName}
      detail={[whose, file.caption, uploadFacts(file)].filter(Boolean).join(' · ')}
      onOpen={onOpen}
    >
      {patient && onOpenPatient && (
        <Button size="xs" variant="default" onClick={() => onOpenPatient({ ...patient })}>
          Open patient
        </Button>
      )}
    </Row>
  );
}
