/** HIV counselling and testing, read by the pages and by the local server. */
export const HCT_ROUTES = {
  catalogue: ['get', '/hct/catalogue'],
  worklist: ['get', '/hct/worklist'],
  summary: ['get', '/hct/summary'],
  ofPatient: ['get', '/hct/patients/:patient'],
  record: ['get', '/hct/records/:record'],
  create: ['post', '/hct/records'],
  update: ['patch', '/hct/records/:record'],
  complete: ['post', '/hct/records/:record/complete'],
  confirmLinkage: ['post', '/hct/records/:record/linkage'],
  linkReferral: ['post', '/hct/records/:record/referral'],
  void: ['post', '/hct/records/:record/void'],
  print: ['get', '/hct/records/:record/print'],
} as const;
