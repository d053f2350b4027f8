import { refuse } from '../kit/answers';
import { type Call, routes } from '../kit/routes';
import { sampleId } from '../kit/sample';
import type { Row } from '../kit/table';

interface ScannedDocument {
  originalFileName: string;
  status: string;
  csvContent?: string;
  uploadedBy: string;
  /** Who may open it besides the uploader. */
  assignments: { userId: string; assignedAt: string }[];
}

const TABLE = 'document-ocr';

const documents = (call: Call) => call.table<ScannedDocument>(TABLE);
const assignmentOf = (call: Call, document: ScannedDocument) =>
  document.assignments.find(({ userId }) => userId === call.user._id);

function assigned(call: Call<'id'>): ScannedDocument & Row {
  const document = documents(call).need(call.params.id);
  if (!assignmentOf(call, document)) refuse(403, 'This document is not assigned to you');
  return document;
}

export default routes(ehr => {
  ehr.get('/document-ocr/my-documents', call =>
    documents(call)
      .all()
      .flatMap(({ assignments, csvContent, ...document }) => {
        const assignment = assignments.find(({ userId }) => userId === call.user._id);
        if (assignment) return [{ ...document, access: 'assigned', assignedAt: assignment.assignedAt }];
        return document.uploadedBy === call.user._id ? [{ ...document, access: 'uploaded' }] : [];
      }),
  );
  ehr.get('/document-ocr/my-assignments', call =>
    documents(call)
      .all()
      .flatMap(document => {
        const assignment = assignmentOf(call, document);
        const { assignments, csvContent, ...rest } = document;
        return assignment ? [{ ...assignment, access: 'assigned', document: rest }] : [];
      }),
  );
  ehr.get('/document-ocr/assigned/:id', call => assigned(call));
  ehr.patch('/document-ocr/assigned/:id', call => {
    const { csvContent } = call.body;
    if (typeof csvContent !== 'string' || !csvContent.trim()) refuse(400, 'csvContent should not be empty');
    return documents(call).update(assigned(call)._id, { csvContent });
  });

  ehr.sample(TABLE, sample => {
    const people = sample.rows('ehr/accounts').map(account => account._id);
    const assignments = people.map(userId => ({ userId, assignedAt: sample.time(-1, 15, 20) }));
    const tables = {
      'Immunisation register, March.pdf':
        'Name,Date of birth,Vaccine,Batch\nGrace Tamba,02/11/2023,Measles,MR-2210\nDaniel Oala,19/06/2022,"Polio, oral",OP-118\n',
      'Stock card, ward 3.jpg':
        'Item,Received,Issued,Balance\nGauze 10 cm,200,64,136\nSaline 500 ml,48,31,17\n',
    };
    return Object.entries(tables).map(([originalFileName, csvContent]) => ({
      _id: sampleId('scanned-document', originalFileName),
      originalFileName,
      csvContent,
      status: 'completed',
      uploadedBy: people[0],
      assignments,
    }));
  });
});
