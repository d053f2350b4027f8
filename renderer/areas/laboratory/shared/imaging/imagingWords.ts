import { vocabulary } from '#ui/badges/vocabulary';

/** What kinds of pictures there are. */
export const RADIOLOGY_MODALITIES = vocabulary({
  x_ray: ['X-Ray', 'blue'],
  ct_scan: ['CT Scan', 'violet'],
  mri: ['MRI', 'pink'],
  ultrasound: ['Ultrasound', 'green'],
  mammography: ['Mammography', 'pink'],
  fluoroscopy: ['Fluoroscopy', 'orange'],
  pet_scan: ['PET Scan', 'yellow'],
  bone_scan: ['Bone Scan', 'teal'],
  echocardiography: ['Echocardiography', 'orange'],
});

/** How far an examination is: the facility's own, and those that others order here. */
export const IMAGING_REQUEST_STATUSES = vocabulary({
  requested: ['Requested', 'warning'],
  new: ['New', 'warning'],
  accepted: ['Accepted', 'info'],
  scheduled: ['Scheduled', 'info'],
  in_progress: ['In progress', 'violet'],
  completed: ['Completed', 'violet'],
  reported: ['Reported', 'good'],
  resulted: ['Reported', 'good'],
  dispatched: ['Dispatched', 'good'],
  cancelled: ['Cancelled', 'neutral'],
  rejected: ['Rejected', 'critical'],
  no_show: ['No show', 'urgent'],
});

/** What a report says in one word. */
export const IMAGING_RESULTS = vocabulary({
  normal: ['Normal', 'good'],
  abnormal: ['Abnormal', 'warning'],
  critical: ['Critical', 'critical'],
});
