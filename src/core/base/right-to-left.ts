/** The blocks of the scripts that are read from right to left, such as Arabic and Hebrew. */
export const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;
