-- Whoever looks for a style finds it among the main and the second ones.
DROP INDEX artists_styles;
CREATE INDEX artists_styles ON artists USING gin ((style_slugs || secondary_style_slugs)) WHERE published;
