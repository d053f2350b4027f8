/*
 * Turns one patient list into a CSV file, a PDF and a printout, and counts the rows of a CSV read
 * in. The three outputs run through a single action, whose failure is shown above the buttons. CSV
 * is made from the data, while PDF and print take the rendered sheet, so what stands inside that
 * element is what lands on paper.
 */
import { Button, FileButton, Group, Table, Text } from '@mantine/core';
import { useRef, useState } from 'react';
import { parseCsv } from '#core/kit/readCsv';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { savePdf } from '#ui/files/pdf';
import { printElement } from '#ui/files/print';
import { saveCsv } from '#ui/files/saveFile';
import { patientName } from '#ui/people/patientFacts';
import { type SamplePatient, samplePatients } from './samplePatients';

const patients = samplePatients(60);
/**
 * Used for the CSV and for the table on the sheet, so a column added here appears in all outputs.
 */
const columns = [
  { id: 'name', title: 'Name', value: patientName },
  { id: 'number', title: 'Number', value: (patient: SamplePatient) => patient.veltoId },
  { id: 'ward', title: 'Ward', value: (patient: SamplePatient) => patient.ward },
];

/** A list on paper, as a PDF and as a spreadsheet. */
export function Files() {
  // Points at the sheet alone; the buttons lie outside it and stay off the paper.
  const sheet = useRef<HTMLDivElement>(null);
  const [read, setRead] = useState('');
  // The job itself is the argument, so one action serves three buttons. The ref is filled by then,
  // because the sheet is always rendered and a click can only follow mounting. The CSV job ignores
  // the element.
  const save = useAction((make: (element: HTMLElement) => Promise<unknown>) => make(sheet.current!));
  // The file may be null when none was chosen; the last message then stays.
  const readFile = async (file: File | null) => {
    if (file) setRead(`${parseCsv(await file.text()).rows.length} rows read`);
  };
  return (
    <div style={{ padding: 20 }}>
      <ActionError of={save} />
      <Group mb="md">
        <Button onClick={() => save.run(() => saveCsv('patients.csv', patients, columns))}>Save CSV</Button>
        <Button onClick={() => save.run(element => savePdf('patients.pdf', element, { title: 'Patients' }))}>
          Save PDF
        </Button>
        <Button onClick={() => save.run(element => printElement(element, { title: 'Patients' }))}>
          Print
        </Button>
        <FileButton accept=".csv" onChange={readFile}>
          {props => (
            <Button variant="default" {...props}>
              Read CSV
            </Button>
          )}
        </FileButton>
        <Text role="status">{read}</Text>
      </Group>
      <div ref={sheet} style={{ width: 760, background: '#fff', padding: 8 }}>
        <h2>Riverside General Hospital</h2>
        <Table>
          <Table.Thead>
            <Table.Tr>
              {columns.map(column => (
                <Table.Th key={column.id}>{column.title}</Table.Th>
              ))}
            </Table.Tr>
          </Table.Thead>
          <Table.Tbody>
            {patients.map(patient => (
              <Table.Tr key={patient.id}>
                {columns.map(column => (
                  <Table.Td key={column.id}>{column.value(patient)}</Table.Td>
                ))}
              </Table.Tr>
            ))}
          </Table.Tbody>
        </Table>
      </div>
    </div>
  );
}
