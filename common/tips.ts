/** The icons that a tip of the hub can have. */
export const TIP_ICONS = ['i-flash', 'i-volume', 'i-bag', 'i-calendar', 'i-msg', 'i-transpor'] as const;

export const MAX_TIP_STEPS = 6;
