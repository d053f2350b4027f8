/** Upper arm of a child from six months to five years, in cm: below these it is malnourished. Source: WHO. */
export const ARM_LIMITS = { moderate: 12.5, severe: 11.5 };
