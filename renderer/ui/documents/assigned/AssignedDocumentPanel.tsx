import { Alert, Button, Group, Text } from '@mantine/core';
import { useState } from 'react';
import { isRecord } from '#core/kit/answers';
import { isBlankRow, readCsvRows, writeCsvRows } from '#core/kit/csvRows';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { documentStatus } from '../documentStatus';
import {
  type AssignedDocument,
  fileNameOf,
  isAssigned,
  openedDocument,
  statusOf,
} from './assignedDocumentRules';
import { getAssignedDocument, updateAssignedCsv } from './assignedDocuments';
import { CsvGrid } from './CsvGrid';
import { CsvTable } from './CsvTable';

interface AssignedDocumentPanelProps {
  row: AssignedDocument;
  onSaved: () => void;
  onClose: () => void;
}

/** One document's table, to read and to correct. */
export function AssignedDocumentPanel({ row, onSaved, onClose }: AssignedDocumentPanelProps) {
  const loaded = useLoaded({
    choice: [row.id],
    load: async () => openedDocument(row, await getAssignedDocument(row.id)),
  });
  const [saved, setSaved] = useState<AssignedDocument>();
  const [grid, setGrid] = useState<string[][]>();
  const [message, setMessage] = useState<'saved' | 'empty'>();
  const document = saved ?? loaded.data;
  const text = document?.csvContent ?? '';

  const save = useAction(updateAssignedCsv, {
    failed: 'Failed to save CSV changes.',
    onDone: answer => {
      if (!document || !grid) return;
      const changed = openedDocument(row, isRecord(answer) ? answer : {});
      setSaved({ ...document, ...changed, csvContent: writeCsvRows(grid) });
      setGrid(undefined);
      setMessage('saved');
      onSaved();
    },
  });
  const start = () => {
    setMessage(undefined);
    setGrid(readCsvRows(text));
  };
  const stop = () => {
    setMessage(undefined);
    save.clearError();
    setGrid(undefined);
  };
  const submit = () => {
    if (!grid) return;
    const empty = grid.every(isBlankRow);
    setMessage(empty ? 'empty' : undefined);
    if (empty) save.clearError();
    else save.run(row.id, writeCsvRows(grid));
  };

  const status = statusOf(document ?? row);
  const error = message === 'empty' ? 'CSV content cannot be empty.' : save.error;
  return (
    <Dialog
      title={
        <Group gap="xs">
          {fileNameOf({ ...row, ...document })}
          {status && <documentStatus.Badge of={status} />}
        </Group>
      }
      size={1080}
      closeLabel="Close document"
      busy={save.busy}
      unsaved={grid !== undefined && writeCsvRows(grid) !== writeCsvRows(readCsvRows(text))}
      onClose={onClose}
      foot={
        grid ? (
          <>
            <Button variant="default" disabled={save.busy} onClick={stop}>
              Cancel
            </Button>
            <Button disabled={save.busy} onClick={submit}>
              {save.busy ? 'Saving…' : 'Save changes'}
            </Button>
          </>
        ) : (
          // Only a table that was read may be edited: saving an empty grid would replace the real one.
          document && isAssigned(document) && <Button onClick={start}>Edit CSV</Button>
        )
      }
    >
      {error && (
        <Alert role="alert" color="red" mb="md">
          {error}
        </Alert>
      )}
      {message === 'saved' && (
        <Alert role="status" color="green" mb="md">
          Changes saved.
        </Alert>
      )}
      {grid ? (
        <CsvGrid rows={grid} onChange={setGrid} />
      ) : (
        <Loaded
          from={loaded}
          failed="Failed to open the document."
          skeleton={<Text role="status">Loading document…</Text>}
        >
          {() => <CsvTable text={text} />}
        </Loaded>
      )}
    </Dialog>
  );
}
