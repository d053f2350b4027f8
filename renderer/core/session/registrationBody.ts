/*
 * Turns what a set-up wizard gathered into the body of the request that registers a facility. Form
 * values may be text, numbers or missing, so amounts are parsed here and given defaults, and
 * switches become true or false. Optional texts left empty mostly become undefined, which keeps
 * them out of the request.
 */
import { asNumber } from '#core/kit/answers';

type Amount = number | string | null;

/** What the set-up wizards gather; a wizard leaves out what it does not ask. */
export interface Registration {
  facilityInfo: {
    hospitalName: string;
    facilityType?: string;
    phoneNumber?: string;
    emailAddress?: string;
    address?: unknown;
    country?: string;
    latitude?: Amount;
    longitude?: Amount;
    regionCode?: string;
    districtCode?: string;
    hasBirthManagement?: boolean;
    linkedPharmacyId?: string;
    /**
     * Sent under another name, defaultLaboratoryId, unlike the pharmacy's.
     */
    linkedLaboratoryId?: string;
    organizationLicenseNumber?: string;
    levelScheme?: string;
    serviceLevel?: Amount;
    primaryDepartmentCode?: string;
  };
  /**
   * Without this part the body still carries its settings: 30 for both amounts, false for the
   * switches, and no prefix.
   */
  systemConfig?: {
    slotDuration?: Amount;
    advanceBookingDays?: Amount;
    allowOverlapping?: boolean;
    mrnPrefix?: string;
    enableDuplicateCheck?: boolean;
  };
  securitySettings: {
    adminFirstName?: string;
    adminLastName?: string;
    adminUsername?: string;
    password: string;
    require2FA?: boolean;
    /**
     * Where none is given the server is sent 'USD', while storeFacts stores no currency.
     */
    currency?: string;
    /**
     * Parsed as a decimal number: '12.5' gives 12.5, and empty or unreadable input gives 0.
     */
    taxRate?: Amount;
    sessionTimeout?: Amount;
  };
}

/**
 * Zero counts as not given: '0' parses to 0 and becomes 30, as do missing and unreadable values.
 * '45.9' gives 45, and a negative number passes through unchanged.
 */
const wholeOr30 = (value: Amount | undefined) => Number.parseInt(String(value), 10) || 30;

const coordinate = (value: Amount | undefined) => asNumber(value);

/**
 * Scheme and level go together or not at all, since a level means nothing without its scheme. 'FJ'
 * with '2' sends both, 'FJ' with 'abc' neither. Comparing with undefined keeps a level of 0.
 */
function levelOf({ levelScheme, serviceLevel }: Registration['facilityInfo']) {
  const level = asNumber(serviceLevel);
  return levelScheme && level !== undefined ? { levelScheme, serviceLevel: level } : {};
}

/** The body that registers a facility; fields that are undefined are not sent. */
export function registrationBody({
  facilityInfo,
  systemConfig = {},
  securitySettings,
}: Registration): object {
  const info = facilityInfo;
  // Only a clinic sends a primary department code; for other types the value is dropped even if
  // the wizard filled it in.
  const isClinic = info.facilityType === 'clinic';
  return {
    name: info.hospitalName,
    organizationType: info.facilityType || 'hospital',
    phone: info.phoneNumber,
    email: info.emailAddress,
    address: info.address,
    country: info.country || undefined,
    latitude: coordinate(info.latitude),
    longitude: coordinate(info.longitude),
    regionCode: info.regionCode || undefined,
    districtCode: info.districtCode || undefined,
    hasBirthManagement: Boolean(info.hasBirthManagement),
    linkedPharmacyId: info.linkedPharmacyId || undefined,
    defaultLaboratoryId: info.linkedLaboratoryId || undefined,
    organizationLicenseNumber: info.organizationLicenseNumber || undefined,
    ...levelOf(info),
    primaryDepartmentCode: (isClinic && info.primaryDepartmentCode) || undefined,
    adminFirstName: securitySettings.adminFirstName,
    adminLastName: securitySettings.adminLastName,
    adminUsername: securitySettings.adminUsername || undefined,
    adminPassword: securitySettings.password,
    settings: {
      system: {
        sessionTimeout: wholeOr30(securitySettings.sessionTimeout),
        require2fa: Boolean(securitySettings.require2FA),
      },
      billing: {
        currency: securitySettings.currency || 'USD',
        taxRate: Number.parseFloat(String(securitySettings.taxRate)) || 0,
      },
      appointments: {
        slotDuration: wholeOr30(systemConfig.slotDuration),
        advanceBookingDays: wholeOr30(systemConfig.advanceBookingDays),
        allowOverlapping: Boolean(systemConfig.allowOverlapping),
      },
      patient: {
        mrnPrefix: systemConfig.mrnPrefix || undefined,
        enableDuplicateCheck: Boolean(systemConfig.enableDuplicateCheck),
      },
    },
  };
}
