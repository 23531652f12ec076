import type { HttpInterceptorFn } from '@angular/common/http';
import { inject } from '@angular/core';
import { currentLocale } from '../../domain/translate.ts';
import { API_BASE, isApiUrl } from '../platform.ts';

/** Guests get their mails in the language of their requests: the one they chose here, not the browser's. */
export const languageInterceptor: HttpInterceptorFn = (request, next) =>
  isApiUrl(request.url, inject(API_BASE))
    ? next(request.clone({ setHeaders: { 'Accept-Language': currentLocale() } }))
    : next(request);
