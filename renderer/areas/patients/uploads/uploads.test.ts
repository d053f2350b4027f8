/*
 * Checks the upload rules as plain functions, without a page or server. Small hand-made uploads,
 * users and staff go in, and the exact texts, counts and orders come out. The cases sit on the
 * edges where a rule changes its answer, such as one byte above the size limit or an unknown
 * category.
 */
import { expect, test } from 'vitest';
import type { PreviousUpload } from '../services/previousUploadsService';
import {
  canShareUpload,
  countUploadsByCategory,
  fileSizeText,
  groupStaffByRole,
  groupUploadsByCategory,
  uploadErrorText,
  uploadFacts,
  validateUploadFile,
} from './uploadRules';

const MB = 1024 * 1024;

test.each([
  [null, 'Choose a file.'],
  [{ type: '', size: 5 }, 'Only PDF, JPG or PNG files can be uploaded.'],
  [{ type: 'image/png', size: 0 }, 'The selected file is empty.'],
  [{ type: 'application/pdf', size: 10 * MB }, null],
  [{ type: 'application/pdf', size: 10 * MB + 1 }, 'File is too large (max 10 MB).'],
])('the file %j is answered with %s', (file, message) => {
  expect(validateUploadFile(file)).toBe(message);
});

/**
 * Fills in just the id and the file name, so each test names the fields that its rule depends on.
 */
const upload = (id: string, more: Partial<PreviousUpload>): PreviousUpload => ({ id, fileName: id, ...more });

test('files stand under their category, the newest paper first; an unknown one is "Other"', () => {
  const uploads = [
    upload('old paper', {
      category: 'lab_report',
      takenAt: '2025-03-01',
      uploadedAt: '2026-03-05T10:00:00Z',
    }),
    upload('new', { category: 'lab_report', uploadedAt: '2026-03-04T10:00:00Z' }),
    upload('odd', { category: 'x_ray' }),
  ];
  // The unknown "x_ray" is counted under "other", and "all" is the number of files, not of
  // categories.
  expect(countUploadsByCategory(uploads)).toEqual({ all: 3, lab_report: 2, other: 1 });
  const groups = groupUploadsByCategory(uploads, 'all');
  // "old paper" was uploaded a day later than "new", yet stands below it because its own date is a
  // year earlier.
  expect(groups.map(each => [each.label, ...each.uploads.map(({ id }) => id)])).toEqual([
    ['Lab Reports', 'new', 'old paper'],
    ['Other', 'odd'],
  ]);
  expect(groupUploadsByCategory(uploads, 'prescription')).toEqual([]);
});

test('who shares a file, and where it came from', () => {
  const doctor = { id: 'd', roles: ['doctor'] };
  const admin = { id: 'a', roles: ['admin'] };
  expect(canShareUpload(upload('1', { uploadedBy: 'd' }), doctor)).toBe(true);
  expect(canShareUpload(upload('1', { uploadedBy: 'x' }), doctor)).toBe(false);
  expect(canShareUpload(upload('1', { uploadedBy: 'x' }), admin)).toBe(true);
  // Even an administrator is refused here, as the source is looked at before the role.
  expect(canShareUpload(upload('1', { source: 'patient_app' }), admin)).toBe(false);
  const paper = upload('1', {
    source: 'ocr',
    sourcePage: 2,
    uploadedByName: 'Rose',
    takenAt: '2026-03-05T00:00:00Z',
  });
  // There is no upload moment, so no "Added" part appears, and the missing role leaves no brackets
  // after the name.
  expect(uploadFacts({ ...paper, fileSize: 1536 })).toBe(
    'From an OCR document (page 2) · Rose · Taken 05 Mar 2026 · 2 KB',
  );
  expect(fileSizeText(1_572_864)).toBe('1.5 MB');
});

test('staff are grouped by the role they are known by', () => {
  const staff = [
    { userId: '1', roles: ['Pharmacist'] },
    { userId: '2', roles: ['Pharmacist', 'Nurse'] },
    { userId: '3' },
  ];
  // Person 2 comes before person 1 although listed later, since Nurse is a usual role and
  // Pharmacist is not. Doctor and the other empty groups are left out.
  expect(groupStaffByRole(staff).map(each => [each.role, each.staff[0]?.userId])).toEqual([
    ['Nurse', '2'],
    ['Pharmacist', '1'],
    ['Other', '3'],
  ]);
});

test('the server’s words come first', () => {
  // The error has a message of its own as well, "HTTP 400", which must lose to the list in its
  // data.
  const error = Object.assign(new Error('HTTP 400'), { data: { message: ['one', 'two'] } });
  expect(uploadErrorText(error, 'Failed')).toBe('one, two');
  expect(uploadErrorText(undefined, 'Failed')).toBe('Failed');
});
