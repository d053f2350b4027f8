import type { HostActionResult } from '../../shared/bridgeTypes';

export const failed = (error: string): HostActionResult => ({ success: false, error });

/** The user closed the dialog, which is no failure. */
export const canceled: HostActionResult = { success: false, canceled: true };

export const noWindow = failed('Window is not available');
