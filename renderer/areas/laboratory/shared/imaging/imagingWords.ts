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
  requested: ['Requested'],
  new: ['New'],
  accepted: ['Accepted'],
  scheduled: ['Scheduled'],
  in_progress: ['In progress'],
  completed: ['Completed'],
  reported: ['Reported'],
  resulted: ['Reported'],
  dispatched: ['Dispatched'],
  cancelled: ['Cancelled'],
  rejected: ['Rejected'],
  no_show: ['No show'],
});

/** What a report says in one word. */
export const IMAGING_RESULTS = vocabulary({
  normal: ['Normal'],
  abnormal: ['Abnormal', 'warning'],
  critical: ['Critical'],
});
