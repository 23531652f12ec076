import type { HttpInterceptorFn } from '@angular/common/http';
import { inject } from '@angular/core';
import { currentLocale } from '../../domain/translate.ts';
import { API_BASE, isApiUrl } from '../device/platform.ts';

/**
 * Sends the chosen language with API requests, because the server emails guests in the language of their
 * request. The browser would send its own.
 */
export const languageInterceptor: HttpInterceptorFn = (request, next) =>
  isApiUrl(request.url, inject(API_BASE))
    ? next(request.clone({ setHeaders: { 'Accept-Language': currentLocale() } }))
    : next(request);
