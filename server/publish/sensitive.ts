import * as z from 'zod';
import { MARCAS_SENSIVEIS } from '../../common/sensitive';
import { list, oneOf } from '../core/validate';

const SENSITIVE_MARKS = Object.keys(MARCAS_SENSIVEIS);

/** The marks come as a list, or as a text with commas. */
const splitMarks = (sent: unknown) => (typeof sent === 'string' ? (sent.toLowerCase().match(/[^,\s]+/g) ?? []) : sent);

/** A body's field for them; each is kept once. */
export const sensitiveMarks = z
  .preprocess(splitMarks, list(oneOf(SENSITIVE_MARKS, 'O aviso'), SENSITIVE_MARKS.length, 'A lista de avisos'))
  .default([])
  .transform((sent) => SENSITIVE_MARKS.filter((mark) => sent.includes(mark)));
