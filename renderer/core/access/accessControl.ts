/** What the signed-in user may see and do. */
export { normalizeRoleName, normalizeUserRoles } from '#core/kit/roles';
export * from './accessHooks';
export * from './accessService';
export { isTouchDevice } from './device';
export { buildPermissionMatrixRows } from './permissionMatrix';
export { type PermissionSnapshot, refreshMyOperations, refreshPermissions } from './permissionSnapshots';
export * from './roleGroups';
export { getPageFeature, SCREEN_ACCESS_RULES, SCREEN_FEATURE_KEYS } from './screenRules';
