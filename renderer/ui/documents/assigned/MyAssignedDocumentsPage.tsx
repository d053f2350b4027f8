import { Alert, Button, Text } from '@mantine/core';
import { useWindowEvent } from '@mantine/hooks';
import { IconRefresh } from '@tabler/icons-react';
import { useState } from 'react';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { badgeColumn, momentColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { documentStatus } from '../documentStatus';
import { AssignedDocumentPanel } from './AssignedDocumentPanel';
import { type AssignedDocument, fileNameOf, readDocuments, statusOf } from './assignedDocumentRules';
import { getMyAssignments, getMyDocuments } from './assignedDocuments';

const columns: Column<AssignedDocument>[] = [
  { id: 'file', title: 'File', value: fileNameOf },
  badgeColumn('status', 'Status', statusOf, documentStatus, { width: 160 }),
  momentColumn('assigned', 'Assigned', row => row.assignedAt, { width: 180 }),
];

interface MyAssignedDocumentsPageProps {
  /** Reception staff have documents of their own too; only those assigned to them are listed here. */
  receptionistMode?: boolean;
}

/** Scanned documents that colleagues shared with the person signed in, and the tables read from them. */
export function MyAssignedDocumentsPage({ receptionistMode = false }: MyAssignedDocumentsPageProps) {
  const [opened, setOpened] = useState<AssignedDocument>();
  const [problem, setProblem] = useState('');
  const documents = useLoaded({
    choice: [receptionistMode],
    load: async () =>
      readDocuments(await (receptionistMode ? getMyDocuments() : getMyAssignments()), receptionistMode),
  });
  const busy = documents.loading || documents.refreshing;
  const refresh = () => {
    setProblem('');
    documents.reload();
  };
  useWindowEvent('focus', refresh);

  const open = (row: AssignedDocument) => {
    setProblem(row.id ? '' : 'This document has no usable ID. Refresh the list or contact support.');
    if (row.id) setOpened(row);
  };

  return (
    <>
      <PageHeader title="My Assigned Documents" detail="Documents shared with you by a member of staff.">
        <Button
          miw={132}
          variant="default"
          leftSection={<IconRefresh size={16} />}
          disabled={busy}
          onClick={refresh}
        >
          {busy ? 'Refreshing…' : 'Refresh'}
        </Button>
      </PageHeader>
      <Text size="sm" c="gray.7" mb="md" maw={820}>
        Only documents <b>assigned to you</b> appear here. Open one to view it, then use <b>Edit CSV</b> and{' '}
        <b>Save changes</b> to update it. Documents that are not assigned to you can't be edited or saved from
        this page.
      </Text>
      {problem && (
        <Alert role="alert" color="red" mb="md">
          {problem}
        </Alert>
      )}
      <PageCard flush>
        <Loaded
          from={documents}
          failed="Failed to load assigned documents."
          skeleton={
            <Text role="status" p="md">
              Loading assigned documents…
            </Text>
          }
          empty={<EmptyState type="documents" title="No documents have been assigned to you." />}
        >
          {rows => (
            <DataTable
              label="Assigned documents"
              rows={rows}
              columns={columns}
              rowKey={row => row.id || fileNameOf(row)}
              onOpen={open}
              openLabel="Open"
            />
          )}
        </Loaded>
      </PageCard>
      {opened && (
        <AssignedDocumentPanel
          key={opened.id}
          row={opened}
          onSaved={documents.reload}
          onClose={() => setOpened(undefined)}
        />
      )}
    </>
  );
}
