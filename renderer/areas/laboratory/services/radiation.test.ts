/*
 * Runs reachesWomb over a table of examinations, each row giving the expected answer, the
 * modality, the body part and, where it differs, the description.
 */
import { expect, test } from 'vitest';
import { reachesWomb } from './radiation';

// A liver is expected to count because no pattern knows it, and PXR counts although C-spine and
// CXR beside it are far away. With an empty body part only the description can decide: "lower
// belly" does, "Weakness" doesn't.
test.each([
  [true, 'ct_scan', 'Abdomen and pelvis'],
  [true, 'ct_scan', 'Chest', 'Chest, abdomen CT Scan Axial'],
  [true, 'ct_scan', 'Whole body'],
  [true, 'x_ray', 'Left hip'],
  [true, 'x_ray', 'Thoracolumbar spine'],
  [true, 'x_ray', 'Spine'],
  [true, 'x_ray', 'Chest and spine'],
  [true, 'x_ray', 'L/S AP'],
  [true, 'ct_scan', 'Liver'],
  [true, 'x_ray', 'Femoral head'],
  [true, 'x_ray', 'C-spine, CXR, PXR'],
  [true, undefined, 'Pelvis AP'],
  [true, 'fluoroscopy', 'Barium enema'],
  [true, 'bone_scan', 'Skull'],
  [false, 'x_ray', 'Chest', 'Chest X-Ray PA/Lateral'],
  [false, 'x_ray', 'Cervical spine'],
  [false, 'x_ray', 'Right wrist'],
  [false, 'ct_scan', 'Head'],
  [false, 'ct_scan', '', 'Weakness since yesterday'],
  [true, 'ct_scan', '', 'Pain in the lower belly'],
  [false, 'fluoroscopy', 'Barium swallow'],
  [false, 'mammography', 'Both breasts'],
  [false, 'ultrasound', 'Pelvis'],
  [false, 'mri', 'Lumbar spine'],
])('%s: rays of %s, %s, reach the womb', (isReached, modality, bodyPart, studyDescription = bodyPart) => {
  expect(reachesWomb({ modality, bodyPart, studyDescription })).toBe(isReached);
});
